/*
 * Wraps the own handover and the owner's count in `signedIn`.
 */
import { signedIn } from '../../store/calls'
import { handOverCash, receiveStaffCash } from './hand-over-cash'

export const handoverApi = signedIn({ handOverCash, receiveStaffCash })
