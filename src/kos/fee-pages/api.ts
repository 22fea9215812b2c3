/*
 * Offers listing and saving fees, both wrapped by `signedIn`.
 */
import { signedIn } from '../../store/calls'
import { feeList } from '../fees/fee-list'
import { saveFee } from './save-fee'

export const feesApi = signedIn({ list: feeList, save: saveFee })
