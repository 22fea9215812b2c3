/*
 * Yields an empty object, whatever context it is given.
 */
import type { AppContext } from '../app/app-context'

export const profileApi = (_app: AppContext) => ({})
