import { signedIn } from '../../store/calls'
import { handOverCash } from './hand-over-cash'

export const handoverApi = signedIn({ handOverCash })
