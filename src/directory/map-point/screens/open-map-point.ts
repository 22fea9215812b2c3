import { openLink } from '../../../platform/share'
import { showErrorSnack } from '../../../ui/snackbar'
import { AppError } from '../../../values/app-error'
import type { MapPoint } from '../map-point'
import { mapsPageUrl } from '../maps-page'

/**
 * Shows a point on the map. A browser doesn't say whether an app took a link of its own, so it is
 * the page's address, which maps apps take as well.
 */
export function openMapPoint(point: MapPoint) {
  if (openLink(mapsPageUrl(point))) return
  const text = 'Tidak ada aplikasi peta atau browser untuk membuka titik ini'
  showErrorSnack(new AppError('NO_MAP', text))
}
