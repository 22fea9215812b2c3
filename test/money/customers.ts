/*
 * Plans new customers and merges, so that the money checks also meet people with several records.
 * Neither plan names any moves: a merge changes which record stands for the credit, not how much
 * there is.
 */
import { createCustomer, findCustomerByPhone } from '../../src/backoffice/customers/customers'
import { autoMergeCustomersByPhone } from '../../src/backoffice/customers/merge-customers'
import { tenantsAmong } from '../../src/backoffice/customers/tenants-among'
import { changeRow, findRow } from '../../src/db/rows'
import { headOf } from './credit'
import { anyCustomerId, type Operation } from './house'
import { forbidden } from './leases'

/** Phones that have not heard of each other enter the same people. */
const newCustomer: Operation = {
  name: 'customer entered',
  weight: 20,
  plan(house) {
    // The few numbers make the same phone come up again soon, and then `INVALID` is expected.
    // Lacking the permission is named before that.
    const number = house.random.from(10, 30)
    const phone = `08990000${number}`
    return {
      run: (store) => createCustomer(store, { name: `Tamu ${number}`, phone }),
      refused:
        forbidden(house, 'customers.manage') ??
        (findCustomerByPhone(house.app.store(), phone) && 'INVALID'),
    }
  },
}

const customerMerge: Operation = {
  name: 'two records of one customer become one',
  weight: 5,
  plan(house) {
    // Heads are taken so that a record already merged isn't merged again; two picks may well end
    // at the same one.
    const [one, other] = [headOf(house, anyCustomerId(house)), headOf(house, anyCustomerId(house))]
    const phone = findRow(house.db, 'customers', other)?.phone
    // Tenants who share a number stay apart.
    if (one === other || !phone || tenantsAmong(house.db, [one, other]).size > 1) return undefined
    return {
      run: ({ db }) =>
        db.transaction(() => {
          // The merge goes by phone, so the first record has to take the number of the second
          // before it.
          changeRow(db, 'customers', findRow(db, 'customers', one)!, { phone })
          autoMergeCustomersByPhone(db, { full: true })
        }),
    }
  },
}

export const customerOperations = [newCustomer, customerMerge]
