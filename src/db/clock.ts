import { sha256Hex } from '../values/hash'

/** The one source of "now"; tests set it. */
let clock = () => new Date()

export const appClock = () => clock()

export function setAppClock(next: (() => Date) | undefined) {
  clock = next ?? (() => new Date())
}

const ownZone = () => Intl.DateTimeFormat().resolvedOptions().timeZone
let zone = ownZone

/** Where the phone says it is: "Asia/Makassar". The hour alone would not tell that from Singapore. */
export const phoneZone = () => zone()

export function setPhoneZone(next: string | undefined) {
  zone = next === undefined ? ownZone : () => next
}

/** A sample house needs a past: `work`, which must not wait, happens that long ago. */
export function hoursAgo<Result>(hours: number, work: () => Result): Result {
  const present = clock
  const moment = present().getTime() - hours * 60 * 60 * 1000
  clock = () => new Date(moment)
  try {
    return work()
  } finally {
    clock = present
  }
}

/** Row timestamps are UTC texts, so that they sort by time. */
export const isoUtc = (moment: Date) => moment.toISOString()

export const nowIso = () => isoUtc(appClock())

/**
 * The time of a change: now, or soon after the row it replaces when the clock of another phone was
 * ahead. Phones keep the later of two rows, so no two of them may come to the same time there. For
 * several rows at once, give the latest of their times.
 */
export function laterThan(previous: string, now = nowIso()) {
  if (now > previous || Number.isNaN(Date.parse(previous))) return now
  const [random = 0] = crypto.getRandomValues(new Uint16Array(1))
  return shifted(previous, 1 + (random % 1000))
}

/**
 * The time of a change that follows from others and tells nothing new: what somebody did to the row
 * on another phone meanwhile stands, and the change is made again after it. `at`: when what it follows
 * from happened.
 */
export const justAfter = (previous: string, at = previous) =>
  at > previous || Number.isNaN(Date.parse(previous)) ? at : shifted(previous, 1)

/**
 * For a row that each phone writes at one time, partly from what it knows itself: of two that differ one
 * has to be the later, and where nothing is known the earliest.
 */
export function timeOfContent(at: string, ...known: (string | number | null | undefined)[]) {
  if (known.every((value) => value == null) || Number.isNaN(Date.parse(at))) return at
  return shifted(at, 1 + Number.parseInt(sha256Hex(JSON.stringify(known)).slice(0, 2), 16))
}

const shifted = (time: string, ms: number) => isoUtc(new Date(Date.parse(time) + ms))
