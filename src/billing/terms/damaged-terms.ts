import { AppError } from '../../values/app-error'
import type { Terms } from './terms'

/** No bill can be planned from them; everything else about the lease goes on. */
export class DamagedTerms extends AppError {
  constructor(details?: string, message = 'Harga sewa kontrak ini tidak terbaca') {
    super('INVALID', message, details)
  }
}

/** undefined: none hold yet. */
export const canBeBilled = (terms: Terms | undefined) =>
  terms !== undefined &&
  terms.missing === undefined &&
  (terms.rent.periodMonths === 1 ||
    (terms.rent.periodPriceIdr !== undefined && terms.due.rule === 'FOLLOW_START'))
