import { insertAccountTransaction } from '../../backoffice/accounts/account-transactions'
import { postCustomerCredit } from '../../backoffice/customers/customer-credit'
import { nowIso } from '../../db/clock'
import { kosEnsureCashShift } from '../../pos/cash/kos-cash'
import { addCashMovement, requireOpenShift } from '../../pos/cash/open-shifts'
import { cashDrawerAccountOf, paymentAccountIdForMethod } from '../../pos/cash/payment-accounts'
import { writeAudit } from '../../store/audit'
import { resolveCurrentLocationId } from '../../store/locations'
import type { StoreService } from '../../store/store-service'
import { AppError } from '../../values/app-error'
import { loadKosUnit } from '../rooms/room-records'
import { type HeldRef, OPENING_DEPOSIT } from '../tenancies/held-money'
import { loadKosLease, loadRenewalOf } from '../tenancies/lease-records'

export interface KosMoney {
  /** Whole rupiah, at least 1. */
  amount: number
  at: string
  method: string
  note: string
  /** What the money is for. */
  refType: string
  refId: string
}

const methods = ['CASH', 'TRANSFER', 'QRIS_STATIC']

/**
 * Books money that came in for a booking or a lease and pays no bill. Belongs in the transaction
 * that also credits the tenant with it.
 */
export const kosCashIn = (store: StoreService, money: KosMoney) => moveMoney(store, 'IN', money)

/** The same for money that is given back. */
export const kosCashOut = (store: StoreService, money: KosMoney) => moveMoney(store, 'OUT', money)

function moveMoney(store: StoreService, direction: 'IN' | 'OUT', money: KosMoney) {
  const { amount, at, method, note, refType, refId } = money
  if (!methods.includes(method)) throw new AppError('INVALID', 'Cara bayar tidak valid')
  if (!isAmount(amount)) throw new AppError('INVALID', 'Nominal tidak valid')
  store.db.transaction(() =>
    insertAccountTransaction(store.db, {
      accountId:
        method === 'CASH'
          ? drawerThatMoves(store, direction, money)
          : paymentAccountIdForMethod(store.db, method),
      amount,
      at,
      direction,
      category: `OTHER_${direction}`,
      note: `${note} (${method})`,
      refType,
      refId,
      userId: store.session.userId,
    }),
  )
}

/** Puts cash into the drawer of the person's shift, or takes it out, and gives the drawer's account. */
function drawerThatMoves(store: StoreService, type: 'IN' | 'OUT', { amount, at, note }: KosMoney) {
  kosEnsureCashShift(store)
  const shift = requireOpenShift(
    store,
    'SHIFT_REQUIRED',
    `Buka shift terlebih dahulu untuk ${type === 'IN' ? 'menerima' : 'mengembalikan'} uang tunai`,
  )
  addCashMovement(store, { shiftId: shift.id, type, amount, at, reason: note })
  return cashDrawerAccountOf(store.db, shift.location_id || resolveCurrentLocationId(store.db))
}

/** Takes money that stays the tenant's until it is used. */
export function receiveHeldMoney(
  store: StoreService,
  customerId: string,
  money: KosMoney & { refType: HeldRef },
  creditNote: string = money.note,
) {
  const { amount, at, refType, refId } = money
  kosCashIn(store, money)
  postCustomerCredit(store, {
    customerId,
    amount,
    kind: 'DEPOSIT',
    note: creditNote,
    refType,
    refId,
    at,
  })
}

/**
 * Takes deposit money in cash. An opening balance was received before the app was in use: it is held
 * for the tenant and enters no drawer.
 */
export function addLeaseDeposit(
  store: StoreService,
  leaseId: string,
  amount: number,
  { opening = false } = {},
) {
  store.requirePermission('services.manage')
  if (!opening) store.requirePermission('sales.checkout')
  if (!isAmount(amount)) throw new AppError('INVALID', 'Nominal deposit tidak valid')
  store.db.transaction(() => {
    const { number, status, unit_id, customer_id } = loadKosLease(store.db, leaseId)
    if (status === 'SELESAI' || status === 'BATAL') {
      throw new AppError('INVALID', 'Kontrak ini sudah selesai')
    }
    // The deposit has moved on: what came in here would be given back to nobody.
    if (loadRenewalOf(store.db, leaseId)) {
      throw new AppError('INVALID', 'Kontrak ini sudah diperpanjang')
    }
    const { code } = loadKosUnit(store.db, unit_id)
    const at = nowIso()
    const note = `${opening ? OPENING_DEPOSIT : 'Uang jaminan'} ${number} kamar ${code}`
    const money = { amount, at, note, refType: 'kos_deposit', refId: leaseId } as const
    if (opening) postCustomerCredit(store, { ...money, customerId: customer_id, kind: 'DEPOSIT' })
    else receiveHeldMoney(store, customer_id, { ...money, method: 'CASH' })
    const after = { amount, method: opening ? 'OPENING' : 'CASH' }
    writeAudit(store, 'KOS_DEPOSIT_IN', 'kos_leases', leaseId, after)
  })
}

const isAmount = (amount: number) => Number.isSafeInteger(amount) && amount > 0
