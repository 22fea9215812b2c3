/*
 * Puts cancelling a payment and lowering a late fee behind the PIN of whoever is signed in. Both
 * hand their change as a closure to withOwnPin, which asks for the right settings.manage and then
 * leaves the PIN to confirmedByPin.
 */
import { waiveLateFee } from '../../../billing/payments/bill-changes'
import { voidBillPayment } from '../../../billing/payments/void-payment'
import { findRow } from '../../../db/rows'
import { changeAfterPin } from '../../../store/pin'
import type { StoreService } from '../../../store/store-service'
import { AppError } from '../../../values/app-error'

/** Gives money back: who does it shows that the phone is in their own hand. */
export const cancelPayment = (
  store: StoreService,
  { paymentId, reason, pin }: { paymentId: string; reason: string; pin: string },
) => withOwnPin(store, pin, () => voidBillPayment(store, paymentId, reason))

export const reduceLateFee = (
  store: StoreService,
  { invoiceId, amountIdr, reason, pin }: ReducedLateFee,
) => withOwnPin(store, pin, () => waiveLateFee(store, invoiceId, amountIdr, reason))

export interface ReducedLateFee {
  invoiceId: string
  /** What is taken off. */
  amountIdr: number
  reason: string
  pin: string
}

function withOwnPin<T>(store: StoreService, pin: string, change: () => T) {
  store.requirePermission('settings.manage')
  return confirmedByPin(store, pin, change)
}

/**
 * Asks for no right itself, so a caller that needs one must ask for it before. Spaces around the
 * typed PIN are dropped. The cast at the end touches types alone: for a change that returns a
 * promise the result becomes never.
 */
export function confirmedByPin<T>(store: StoreService, pin: string, change: () => T) {
  const { db, session } = store
  const check = {
    read: () => findRow(db, 'users', session.userId),
    pin: pin.trim(),
    wrongPin: new AppError('PIN_WRONG', 'PIN salah').at('pin'),
  }
  return changeAfterPin(db, check, change as () => T extends PromiseLike<unknown> ? never : T)
}
