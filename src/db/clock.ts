/** The one source of "now"; tests set it. */
let clock = () => new Date()

export const appClock = () => clock()

export function setAppClock(next: (() => Date) | undefined) {
  clock = next ?? (() => new Date())
}

/** Row timestamps are UTC texts, so that they sort by time. */
export const isoUtc = (moment: Date) => moment.toISOString()

export const nowIso = () => isoUtc(appClock())
