import { AppError, errorText } from '../values/app-error'
import { inTurn } from './in-turn'
import { sharedValue } from './shared-value'

export interface Snack {
  /** Each message starts anew, also one with the same text. */
  id: number
  text: string
  details: string | undefined
  action: SnackAction | undefined
  /** Nobody foresaw this error: the makers should hear of it. */
  isUnexpected: boolean
  /** For who is typing in a dialog: its buttons stand between the keyboard and what was typed. */
  atTop: boolean
  isDone: boolean
}

export interface SnackAction {
  label: string
  run: () => void
}

/** What is to be read now. */
export const shownSnack = sharedValue<Snack | undefined>(undefined)

let count = 0
let cleared = 0
const showInTurn = inTurn<Snack>((snack) => snack.id > cleared && shownSnack.set(snack))

function show(
  text: string,
  { details, action, isUnexpected = false, atTop = false, isDone = false }: Partial<Snack> = {},
) {
  count += 1
  showInTurn({ id: count, text, details, action, isUnexpected, atTop, isDone })
  return count
}

export const showSnack = (text: string, action?: SnackAction) => void show(text, { action })

/** Confirms what somebody has just done. */
export const showDone = (text: string) => void show(text, { isDone: true })

/** Gives an id for `takeBackSnack`. */
export const showErrorSnack = (error: unknown) =>
  show(errorText(error), {
    details: error instanceof AppError ? error.details : undefined,
    isUnexpected: !(error instanceof AppError),
    atTop: Boolean(document.activeElement?.closest('.MuiDialog-root')),
  })

/** For a refusal that holds no longer: a mistyped PIN must not follow its user into the app. */
export function takeBackSnack(id: number | undefined) {
  if (id !== undefined && shownSnack.get()?.id === id) shownSnack.set(undefined)
}

/** Also those that still wait for their turn. */
export function clearSnacks() {
  cleared = count
  shownSnack.set(undefined)
}
