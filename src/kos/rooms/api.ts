import type { AppContext } from '../../app/app-context'

export const roomsApi = (_app: AppContext) => ({})
