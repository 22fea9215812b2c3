/*
 * Renders the message place from a separately imported module, and nothing until `useLate` has
 * given it.
 */
import { useLate } from './late'
import type { SnackPlaceProps } from './SnackPlace'
import { shownSnack } from './snackbar'

/** Stands once, at the root. */
export function Snackbars(props: SnackPlaceProps) {
  const place = useLate(() => import('./SnackPlace'), shownSnack.use())
  return place && <place.SnackPlace {...props} />
}
