import { signedIn } from '../../store/calls'
import { kosHomeView } from './home-menu'

export const kosHomeApi = signedIn({ view: kosHomeView })
