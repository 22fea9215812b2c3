import type { ErrorLog } from './error-log'

/** undefined: the part failed, as over a damaged row. */
export type ReadPart = <Part>(name: string, read: () => Part) => Part | undefined

/** One part of a page that fails is logged and left out; the others stand. */
export const partsOf =
  (page: string, errorLog: ErrorLog): ReadPart =>
  (name, read) => {
    try {
      return read()
    } catch (error) {
      errorLog.record(error, `${page}: ${name}`)
      return undefined
    }
  }
