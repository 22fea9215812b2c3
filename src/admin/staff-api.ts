/*
 * Returns an empty object, whatever app context it is given.
 */
import type { AppContext } from '../app/app-context'

export const staffApi = (_app: AppContext) => ({})
