/*
 * Offers listing and saving of fees to signed-in callers.
 */
import { signedIn } from '../../store/calls'
import { saveFee } from '../leases/save-fee'
import { feeList } from './fee-list'

export const feesApi = signedIn({ list: feeList, save: saveFee })
