import { signedIn } from '../../store/calls'

export const linkApi = signedIn({})
