import { signedIn } from '../../store/calls'

export const parcelsApi = signedIn({})
