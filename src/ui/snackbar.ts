import { AppError, errorText, isNotLoaded } from '../values/app-error'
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
  /** For who is typing: the buttons of a dialog, or the keys of the page, stand at the bottom. */
  atTop: boolean
  isDone: boolean
  /** Stands until what it speaks of is over. */
  isWaiting: boolean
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

const newSnack = (text: string, rest: Partial<Snack> = {}): Snack => {
  count += 1
  return {
    id: count,
    text,
    details: undefined,
    action: undefined,
    isUnexpected: false,
    atTop: false,
    isDone: false,
    isWaiting: false,
    ...rest,
  }
}

function show(text: string, rest?: Partial<Snack>) {
  const snack = newSnack(text, rest)
  showInTurn(snack)
  return snack.id
}

const LONG_MS = 700

/** Says what is being done, where that takes long. */
export async function tellWhile<Result>(text: string, work: Promise<Result>) {
  let id: number | undefined
  const timer = setTimeout(() => {
    const snack = newSnack(text, { isWaiting: true })
    id = snack.id
    shownSnack.set(snack)
  }, LONG_MS)
  try {
    return await work
  } finally {
    clearTimeout(timer)
    takeBackSnack(id)
  }
}

export const showSnack = (text: string, action?: SnackAction) => void show(text, { action })

/** Confirms what somebody has just done. */
export const showDone = (text: string, place?: Pick<Snack, 'atTop'>) =>
  void show(text, { isDone: true, ...place })

/** Gives an id for `takeBackSnack`. */
export const showErrorSnack = (error: unknown) =>
  show(errorText(error), {
    details: error instanceof AppError ? error.details : undefined,
    isUnexpected: !(error instanceof AppError) && !isNotLoaded(error),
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
