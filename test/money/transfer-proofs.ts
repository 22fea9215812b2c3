/*
 * Plans one random transfer for the money tests and says beforehand what it must do to the books.
 * Bill, amount, sending day and outcome are all drawn in plan, which also works out from them the
 * fee, the sum still due and what is left over as credit. The run then receives the proof, unless
 * it is there already, and accepts or rejects it in one transaction. Only an accepted proof names
 * moves and a refusal to expect.
 */
import { computeLateFee } from '../../src/billing/invoices/late-fee'
import { lateFeeDay } from '../../src/billing/payments/late-fee-line'
import { newId } from '../../src/db/ids'
import { findRow } from '../../src/db/rows'
import { listKosInvoices } from '../../src/kos/billing/kos-invoices'
import { acceptTransferProof, rejectTransferProof } from '../../src/kos/link/transfer-proofs'
import { businessToday } from '../../src/store/business-zone'
import { addDays } from '../../src/values/days'
import { receiveRequest } from '../cloud/tenants'
import { lacksOnlyFine, leastRentBesideFines } from '../next-rent'
import { headOf } from './credit'
import type { Operation } from './house'
import { withoutShift } from './sales'

/** A tenant sends a photo of it, and somebody looks at the bank account. */
const transfer: Operation = {
  name: 'transfer from a tenant’s page',
  weight: 40,
  plan(house) {
    const { db, random, app, accounts } = house
    // The undefined entry leaves something to draw when there are no bills; drawing it means no
    // plan this time.
    const bill = random.oneOf([undefined, ...listKosInvoices(app.store(), {})])
    if (!bill) return undefined
    const { invoice, leaseId, balanceIdr, pendingLateFeeIdr } = bill
    const { status, customer_id, subtotal_idr, late_fee_idr, paid_idr } = invoice
    const owedIdr = Math.max(0, balanceIdr + pendingLateFeeIdr)
    const amountIdr = random.oneOf([
      owedIdr,
      random.from(1, owedIdr + 1),
      ...[owedIdr + 90_000, owedIdr + 1_000_000],
    ])
    // Some wait for days until somebody looks; the late fee doesn't grow meanwhile.
    const day = businessToday(db)
    const sentOn = addDays(day, -random.oneOf([0, random.below(10)]))
    const feeDay = lateFeeDay(db, invoice, { amountIdr, day, sentOn })
    const feeIdr = computeLateFee(db, invoice.id, feeDay).amountIdr
    // The subtotal already contains the stored late fee, so that is swapped for the fee as of
    // feeDay. With a subtotal of 1,050,000, of which 50,000 is late fee, a new fee of 20,000 and
    // 400,000 paid, 620,000 is due; a transfer of 710,000 leaves 90,000 as credit.
    const dueIdr = Math.max(0, subtotal_idr - (late_fee_idr ?? 0) + feeIdr - paid_idr)
    const isForNext = lacksOnlyFine(bill) && amountIdr >= leastRentBesideFines(house, customer_id)
    const excess = isForNext ? amountIdr : Math.max(0, amountIdr - dueIdr)
    const hasArrived = random.percent(90)
    // Drawn here and not in run, so that running the same plan again finds its request instead of
    // sending another.
    const id = newId()
    const isPayable = (status === 'ISSUED' || status === 'PART') && amountIdr > 0
    return {
      run(store) {
        db.transaction(() => {
          const payload = { invoiceId: invoice.id, amount: amountIdr }
          if (!findRow(db, 'kos_link_requests', id)) {
            const at = `${sentOn}T05:00:00.000Z`
            receiveRequest(house, { leaseId }, 'BUKTI', payload, { id, at })
          }
          if (hasArrived) acceptTransferProof(store, id, amountIdr)
          else rejectTransferProof(store, id, 'Belum masuk')
        })
      },
      ...(hasArrived && {
        moves: {
          [`account ${accounts.TRANSFER}`]: amountIdr,
          [`credit ${headOf(house, customer_id)}`]: excess,
        },
        refused: isPayable ? withoutShift(house) : 'INVALID',
      }),
    }
  },
}

export const proofOperations = [transfer]
