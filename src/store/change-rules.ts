import type { AppContext } from './app-context'

/**
 * What has to follow from a change on this phone before screens read again. What rules write starts none, and
 * one that fails holds up no other.
 */
export type ChangeRule = (app: AppContext, tables: ReadonlySet<string>) => unknown

/** A rule joins when code that makes such changes loads, so that the start stays small. */
export const changeRules = new Set<ChangeRule>()
