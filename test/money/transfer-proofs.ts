import { newId } from '../../src/db/ids'
import { findRow } from '../../src/db/rows'
import { listKosInvoices } from '../../src/kos/billing/kos-invoices'
import { acceptTransferProof, rejectTransferProof } from '../../src/kos/link/transfer-proofs'
import { receiveRequest } from '../cloud/tenants'
import { headOf } from './credit'
import type { Operation } from './house'
import { withoutShift } from './sales'

/** A tenant sends a photo of it, and somebody looks at the bank account. */
const transfer: Operation = {
  name: 'transfer from a tenant’s page',
  weight: 40,
  plan(house) {
    const { db, random, app, accounts } = house
    const bill = random.oneOf([undefined, ...listKosInvoices(app.store(), {})])
    if (!bill) return undefined
    const { invoice, leaseId, balanceIdr, pendingLateFeeIdr } = bill
    const { status, customer_id } = invoice
    const dueIdr = Math.max(0, balanceIdr + pendingLateFeeIdr)
    const amountIdr = random.oneOf([dueIdr, random.from(1, dueIdr + 1), dueIdr + 90_000])
    const hasArrived = random.percent(90)
    const id = newId()
    const isPayable = (status === 'ISSUED' || status === 'PART') && amountIdr > 0
    return {
      run(store) {
        db.transaction(() => {
          const payload = { invoiceId: invoice.id, amount: amountIdr }
          if (!findRow(db, 'kos_link_requests', id)) {
            receiveRequest(house, { leaseId }, 'BUKTI', payload, { id })
          }
          if (hasArrived) acceptTransferProof(store, id, amountIdr)
          else rejectTransferProof(store, id, 'Belum masuk')
        })
      },
      ...(hasArrived && {
        moves: {
          [`account ${accounts.TRANSFER}`]: amountIdr,
          [`credit ${headOf(house, customer_id)}`]: Math.max(0, amountIdr - dueIdr),
        },
        refused: isPayable ? withoutShift(house) : 'INVALID',
      }),
    }
  },
}

export const proofOperations = [transfer]
