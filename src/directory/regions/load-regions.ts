import type { Phone } from '../../platform/phone'
import { AppError } from '../../values/app-error'
import { parseRegionsDataset, type RegionsDataset } from './regions-dataset'
import regionsFile from './regions-id.json?url'

let loading: Promise<RegionsDataset> | undefined

/** Read once, when a region is first searched; after a failure the next search tries again. */
export function loadRegionsDataset({ appFile }: Pick<Phone, 'appFile'>): Promise<RegionsDataset> {
  loading ??= appFile(regionsFile)
    .then(parseRegionsDataset)
    .catch((error) => {
      loading = undefined
      throw new AppError(
        'REGIONS_NOT_LOADED',
        'Data wilayah belum bisa dimuat. Periksa koneksi internet, lalu coba lagi.',
        String(error),
      )
    })
  return loading
}
