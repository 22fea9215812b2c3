import { newId } from '../../src/db/ids'
import { findRow } from '../../src/db/rows'
import { listKosInvoices } from '../../src/kos/billing/kos-invoices'
import { listLinkInbox } from '../../src/kos/link/link-inbox'
import { acceptTransferProof, rejectTransferProof } from '../../src/kos/link/transfer-proofs'
import { receiveRequest } from '../cloud/tenants'
import type { Operation, Plan } from './house'
import { withoutShift } from './sales'

const sent: Operation = {
  name: 'photo of a transfer',
  weight: 30,
  plan(house) {
    const { db, random, app } = house
    const open = listKosInvoices(app.store(), { statuses: ['ISSUED', 'PART'] })
    if (open.length === 0) return undefined
    const { invoice, leaseId, balanceIdr } = random.oneOf(open)
    const id = newId()
    const payload = { invoiceId: invoice.id, amount: balanceIdr }
    const run: Plan['run'] = () => {
      if (findRow(db, 'kos_link_requests', id)) return
      receiveRequest(house, { leaseId }, 'BUKTI', payload, { id })
    }
    return { run, again: run }
  },
}

const accepted: Operation = {
  name: 'transfer seen in the bank',
  weight: 30,
  plan(house) {
    const { random, app, accounts } = house
    const proofs = listLinkInbox(app.store().db, true)
    if (proofs.length === 0) return undefined
    const { request, details } = random.oneOf(proofs)
    const [bill] = listKosInvoices(app.store(), { ids: [String(details.invoiceId)] })
    if (!bill) return undefined
    const { status } = bill.invoice
    const dueIdr = bill.balanceIdr + bill.pendingLateFeeIdr
    // What is too much becomes credit, of which two phones that accept one proof may think differently.
    const amountIdr = Math.max(1, random.oneOf([dueIdr, dueIdr, random.from(1, dueIdr)]))
    return {
      run: (store) => acceptTransferProof(store, request.id, amountIdr),
      moves: { [`account ${accounts.TRANSFER}`]: amountIdr },
      refused: status === 'ISSUED' || status === 'PART' ? withoutShift(house) : 'INVALID',
    }
  },
}

const refused: Operation = {
  name: 'transfer not seen',
  weight: 5,
  plan({ random, app }) {
    const proofs = listLinkInbox(app.store().db, true)
    if (proofs.length === 0) return undefined
    const { id } = random.oneOf(proofs).request
    return { run: (store) => rejectTransferProof(store, id, 'Belum masuk') }
  },
}

export const proofOperations = [sent, accepted, refused]
