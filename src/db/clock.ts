/** The one source of "now"; tests set it. */
let clock = () => new Date()

export const appClock = () => clock()

export function setAppClock(next: (() => Date) | undefined) {
  clock = next ?? (() => new Date())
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
 * The time of a change: now, or just after the row it replaces when the clock of another phone was
 * ahead. Phones keep the later of two rows. For several rows at once, give the latest of their times.
 */
export function laterThan(previous: string, now = nowIso()) {
  const after = Date.parse(previous) + 1
  return now > previous || Number.isNaN(after) ? now : isoUtc(new Date(after))
}
