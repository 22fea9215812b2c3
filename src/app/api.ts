import { profileApi } from '../admin/business/api'
import { branchesApi } from '../admin/locations/api'
import { signInApi } from '../admin/sign-in/api'
import { staffApi } from '../admin/staff/api'
import { kosHomeApi } from '../kos/home/api'
import { roomTypesApi } from '../kos/room-types/api'
import { roomsApi } from '../kos/rooms/api'
import type { AppContext } from '../store/app-context'
import { appApi } from './app-api'

/** All that screens may ask of the core, by subject. */
export const coreApi = (app: AppContext) => ({
  app: appApi(app),
  signIn: signInApi(app),
  kosHome: kosHomeApi(app),
  staff: staffApi(app),
  branches: branchesApi(app),
  profile: profileApi(app),
  rooms: roomsApi(app),
  roomTypes: roomTypesApi(app),
})

export type CoreApi = ReturnType<typeof coreApi>
