/*
 * Gives an object without any calls, whatever context it gets.
 */
import type { AppContext } from '../app/app-context'

export const branchesApi = (_app: AppContext) => ({})
