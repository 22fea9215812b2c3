import { signedIn } from '../../store/calls'
import { saveFeeCatalogEntry } from './fee-catalog'
import { feeList } from './fee-list'

export const feesApi = signedIn({ list: feeList, save: saveFeeCatalogEntry })
