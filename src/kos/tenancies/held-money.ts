import {
  customerCreditBalance,
  customerCreditByRefTypes,
} from '../../backoffice/customers/customer-credit'
import { moduleCatalog } from '../../catalog/module-catalog'
import type { LocalDb } from '../../db/local-db'
import { loadKosLease } from './lease-records'

/** What tenants gave for a lease stays theirs until it is used: booking money and the deposit. */
export type HeldRef = 'kos_booking' | 'kos_deposit'

/** By lease and not by customer: records of one person may be merged. */
const heldFor = (db: LocalDb, refType: HeldRef, leaseId: string) =>
  db.selectOne<{ sum: number }>(
    `SELECT coalesce(sum(amount), 0) AS sum FROM customer_credits
     WHERE ref_type = ? AND ref_id = ?`,
    [refType, leaseId],
  )?.sum ?? 0

export const bookingMoneyHeld = (db: LocalDb, leaseId: string) =>
  heldFor(db, 'kos_booking', leaseId)

export const depositHeld = (db: LocalDb, leaseId: string) => heldFor(db, 'kos_deposit', leaseId)

export interface TenantCredit {
  /** Booking money and deposits, of all leases. */
  heldIdr: number
  /** What may pay a bill. */
  freeIdr: number
  /** What was spent out of the money that is held: a sale takes all credit that there is. */
  overspentIdr: number
}

/** How the note of a deposit begins that was received before the app was in use. */
export const OPENING_DEPOSIT = 'Saldo awal deposit'

export const openingDepositOf = (db: LocalDb, leaseId: string) =>
  db.selectOne<{ sum: number }>(
    `SELECT coalesce(sum(amount), 0) AS sum FROM customer_credits
     WHERE ref_type = 'kos_deposit' AND ref_id = ? AND note LIKE ? || '%'`,
    [leaseId, OPENING_DEPOSIT],
  )?.sum ?? 0

/** Tells what a tenant may spend from what is only kept for them. */
export function tenantCredit(db: LocalDb, customerId: string): TenantCredit {
  const heldIdr = customerCreditByRefTypes(db, customerId, moduleCatalog.kos.heldCreditRefs)
  const balance = customerCreditBalance(db, customerId)
  return {
    heldIdr,
    freeIdr: Math.max(0, balance - heldIdr),
    overspentIdr: Math.max(0, heldIdr - balance),
  }
}

export interface DepositLedger {
  movements: DepositMovement[]
  heldIdr: number
  /** What the lease asks for. */
  agreedIdr: number
}

export interface DepositMovement {
  at: string
  /** Negative when it left the deposit. */
  amountIdr: number
  kind: DepositMovementKind
  note: string
}

/** In the order in which the money moved. */
export function depositLedger(db: LocalDb, leaseId: string): DepositLedger {
  const lease = loadKosLease(db, leaseId)
  return {
    movements: db
      .select<{ at: string; amount: number; note: string | null }>(
        `SELECT at, amount, note FROM customer_credits
         WHERE ref_type = 'kos_deposit' AND ref_id = ? ORDER BY at, id`,
        [leaseId],
      )
      .map(({ at, amount, note }) => ({
        at,
        amountIdr: amount,
        kind: depositMovementKind(amount, note),
        note: note ?? '',
      })),
    heldIdr: depositHeld(db, leaseId),
    agreedIdr: lease.deposit_idr,
  }
}

/** Once any of it was given back or moved to the next lease, nothing is owed any more. */
export const depositStillUnpaid = ({ movements, heldIdr, agreedIdr }: DepositLedger) =>
  movements.some(({ kind }) => kind === 'KEMBALI' || kind === 'PINDAH')
    ? 0
    : Math.max(0, agreedIdr - heldIdr)

export type DepositMovementKind =
  'MASUK' | 'TAGIHAN' | 'GANTI_RUGI' | 'HANGUS' | 'KEMBALI' | 'PINDAH' | 'LAIN'

const kindsByNote: [start: string, kind: DepositMovementKind][] = [
  ['Deposit dipakai untuk', 'TAGIHAN'],
  ['Ganti rugi', 'GANTI_RUGI'],
  ['Deposit hangus', 'HANGUS'],
  ['Deposit dikembalikan', 'KEMBALI'],
  ['Kelebihan deposit jadi saldo', 'KEMBALI'],
  ['Deposit pindah ke', 'PINDAH'],
]

/** Only the note says why deposit money moved. */
export const depositMovementKind = (amountIdr: number, note: string | null): DepositMovementKind =>
  kindsByNote.find(([start]) => note?.startsWith(start))?.[1] ?? (amountIdr < 1 ? 'LAIN' : 'MASUK')
