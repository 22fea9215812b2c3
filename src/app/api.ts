import { branchesApi } from '../admin/branches-api'
import { profileApi } from '../admin/profile-api'
import { signInApi } from '../admin/sign-in-api'
import { staffApi } from '../admin/staff-api'
import { kosHomeApi } from '../kos/home/api'
import { roomsApi } from '../kos/rooms/api'
import { roomTypesApi } from '../kos/rooms/types-api'
import { appApi } from './app-api'
import type { AppContext } from './app-context'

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
