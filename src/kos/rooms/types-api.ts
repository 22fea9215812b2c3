/*
 * Returns an empty object, whatever context it is given.
 */
import type { AppContext } from '../../app/app-context'

export const roomTypesApi = (_app: AppContext) => ({})
