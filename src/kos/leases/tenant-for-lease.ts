import { addCustomer, findCustomerByPhone, getCustomer } from '../../backoffice/customers/customers'
import type { StoreService } from '../../store/store-service'
import { plainPhone } from '../../values/account-rules'
import { AppError } from '../../values/app-error'
import { foldText } from '../../values/letter-case'
import { cleanText } from '../../values/texts'

/** Somebody picked from the list, or else a name and a number as typed. */
export interface TenantForLease {
  customerId: string | null
  name: string | null
  phone: string | null
}

/** Who holds a new booking or lease, in its transaction; gives the customer's id. */
export function tenantForNewLease(store: StoreService, typed: TenantForLease): string {
  if (typed.customerId) return getCustomer(store, typed.customerId).id
  const name = cleanText(typed.name, 240)
  const phone = cleanText(plainPhone(typed.phone ?? ''), 60)
  if (!name) throw new AppError('INVALID', 'Isi nama penghuni').at('name')
  if (!phone) throw new AppError('INVALID', 'Isi no. HP penghuni').at('phone')
  const known = findCustomerByPhone(store, phone)
  // Somebody else's number refuses the new customer: a lease never goes to them unasked.
  return known && foldText(known.name) === foldText(name)
    ? known.id
    : addCustomer(store, { name, phone })
}
