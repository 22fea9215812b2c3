import type { BillPaymentResult } from '../../../billing/payments/pay-invoice'
import { isStorageFailure, type LocalDb } from '../../../db/local-db'
import { businessToday } from '../../../store/business-zone'
import { loadSession } from '../../../store/session'
import { type OpenStore, StoreService } from '../../../store/store-service'
import { AppError } from '../../../values/app-error'
import { rupiahText } from '../../../values/money'
import { listKosInvoices } from '../kos-invoices'
import { type BillsPayment, paidAsOfNow, payKosBills, storedKosPayments } from './pay-kos-bills'
import { type PaymentNote, readPaymentNotes, writePaymentNote } from './payment-notes'

// A full phone takes no word about it either, so this is known only until the app closes. The next start
// tries again.
const waitingForSpace = new WeakMap<LocalDb, Set<string>>()

const waitingIn = (db: LocalDb) => waitingForSpace.get(db) ?? new Set()

/**
 * Notes a payment for as long as it may be undone. It is tried first, so that whoever took the money
 * hears at once of what would keep it from being stored.
 */
export function notePayment(store: StoreService, payment: BillsPayment) {
  const { db, session } = store
  const day = businessToday(db)
  tryOut(db, () => payKosBills(store, payment, day))
  const { idempotencyKey, invoiceIds, amountIdr, method, isEarly } = payment
  waitingIn(db).delete(idempotencyKey)
  writePaymentNote(db, idempotencyKey, {
    idempotencyKey,
    invoiceIds: [...invoiceIds],
    amountIdr,
    method,
    isEarly,
    userId: session.userId,
    day,
  })
}

/** Leaves nothing behind but the error, where there is one. */
function tryOut(db: LocalDb, work: () => unknown) {
  const undo = new Error('It was only tried')
  try {
    db.transaction(() => {
      work()
      throw undo
    })
  } catch (error) {
    if (error !== undo) throw error
  }
}

/** False: it had been stored already. */
export function undoPayment({ db }: StoreService, key: string): boolean {
  return db.transaction(() => {
    writePaymentNote(db, key, undefined)
    return storedKosPayments(db, key).length === 0
  })
}

/**
 * Stores a noted payment for whoever took it, also when they have signed out meanwhile; asked again,
 * it gives what was stored. One that fails stays noted.
 */
export function storeNotedPayment(store: OpenStore, key: string): BillPaymentResult[] {
  const { db } = store
  const note = readPaymentNotes(db).find(({ idempotencyKey }) => idempotencyKey === key)
  waitingIn(db).delete(key)
  if (!note) return storedKosPayments(db, key)
  let paid: BillPaymentResult[]
  try {
    paid = db.transaction(() => {
      writePaymentNote(db, key, undefined)
      return payKosBills(new StoreService(store, loadSession(db, note.userId)), note, note.day)
    })
  } catch (error) {
    if (isStorageFailure(error)) {
      waitingForSpace.set(db, waitingIn(db).add(key))
      db.touch('paymentNotes')
      // Whoever hears only of a failure takes the money once more.
      throw new AppError(
        'STORAGE_FULL',
        'Pembayaran sudah dicatat dan akan disimpan begitu ada ruang di HP ini. Jangan dicatat ulang. Hapus file yang tidak perlu.',
        String(error),
      )
    }
    // Anything else may have passed at the next start.
    if (error instanceof AppError) {
      writePaymentNote(db, key, { ...note, problem: error.message })
    }
    throw error
  }
  return paidAsOfNow(db, paid)
}

/** At the start: the app was closed before it could store them. */
export function storeLeftPayments(store: OpenStore, onError: (error: unknown) => void) {
  for (const { idempotencyKey, problem } of readPaymentNotes(store.db)) {
    // Whoever saw it fail may have recorded it anew.
    if (problem) continue
    try {
      storeNotedPayment(store, idempotencyKey)
    } catch (error) {
      onError(error)
    }
  }
}

/** Those that a full phone did not take: it may have room again. */
export function storeWaitingPayments(store: OpenStore) {
  for (const key of [...waitingIn(store.db)]) {
    try {
      storeNotedPayment(store, key)
    } catch {
      // It stands on the home, with the reason.
    }
  }
}

export type FailedPayment = ReturnType<typeof failedPayments>[number]

/** Money that was taken and could not be stored: somebody tries again or drops it. */
export function failedPayments(store: StoreService) {
  store.requirePermission('services.operate')
  const waiting = waitingIn(store.db)
  const problemOf = ({ idempotencyKey, problem }: PaymentNote) =>
    problem ??
    (waiting.has(idempotencyKey) && 'Penyimpanan HP penuh. Disimpan sendiri begitu ada ruang.')
  const failed = readPaymentNotes(store.db).flatMap((note) => {
    const problem = problemOf(note)
    return problem ? { ...note, problem } : []
  })
  return failed.map(({ idempotencyKey, invoiceIds, amountIdr, day, problem }) => {
    const [bill] = listKosInvoices(store, { ids: invoiceIds })
    return {
      key: idempotencyKey,
      title: `${rupiahText(amountIdr)} dari ${bill ? `${bill.unitCode} · ${bill.tenantName}` : '-'}`,
      day,
      problem,
    }
  })
}
