import type { AppContext } from './app-context'

/**
 * What has to follow from a change on this phone before screens read again. It writes a second time,
 * and is told of that, too.
 */
export type ChangeRule = (app: AppContext, tables: ReadonlySet<string>) => void

/** A rule joins when code that makes such changes loads, so that the start stays small. */
export const changeRules = new Set<ChangeRule>()
