import { postCustomerCredit } from '../../backoffice/customers/customer-credit'
import { endsByDays } from '../../billing/plan/rent-lines'
import { termsOn, walkPeriods } from '../../billing/plan/rent-plan'
import { loadBillSchedule } from '../../billing/terms/schedules'
import type { ScheduleTerms, TermsDocument } from '../../billing/terms/terms'
import { nowIso } from '../../db/clock'
import { withIdsOnce } from '../../db/deeds'
import { withIdsOfVersion } from '../../db/ids'
import type { LocalDb } from '../../db/local-db'
import { changeRow } from '../../db/rows'
import { writeAudit } from '../../store/audit'
import type { StoreService } from '../../store/store-service'
import { AppError } from '../../values/app-error'
import type { Day } from '../../values/days'
import { isObject } from '../../values/json'
import { type KosLease, loadKosLease, loadRenewalOf } from '../tenancies/lease-records'
import { isRunning } from '../tenancies/lease-statuses'
import { createLease } from './create-lease'
import { FURTHER_PERSON } from './default-lease-terms'
import { type LeaseBundle, loadLeaseBundle } from './lease-bundle'
import { receiveHeldMoney } from './lease-money'
import { type CreatedLease, type NewLeaseInput, plainLease } from './new-lease'
import {
  lastDayToRenew,
  lastTerms,
  type RenewalQuote,
  renewalQuote,
  termsOfLease,
} from './renewal-quote'
import { checkStaysLonger } from './room-availability'

export interface RenewalRequest {
  /** 1, 3, 6 or 12; 0: until somebody ends it. */
  months: number
  /** What of the missing deposit is paid now, in cash. */
  depositTopUpIdr: number
}

/** Makes the lease that begins on the day after the last one of this lease, for the same people. */
export function validateRenewal(
  store: StoreService,
  leaseId: string,
  request: RenewalRequest,
): CreatedLease {
  const { db } = store
  store.requirePermission('services.manage')
  const lease = loadKosLease(db, leaseId)
  const { status } = lease
  if (status === 'AKAN_KELUAR') {
    throw new AppError('INVALID', 'Penghuni ini akan keluar. Batalkan keluar dulu.')
  }
  if (!isRunning(status)) {
    throw new AppError('INVALID', 'Hanya kontrak berjalan yang bisa diperpanjang')
  }
  if (loadRenewalOf(db, leaseId)) throw new AppError('INVALID', 'Kontrak ini sudah diperpanjang')
  const quote = renewalQuote(store, leaseId, request.months)
  checkStaysLonger(db, lease, quote.endOn)
  const { depositTopUpIdr } = request
  const isAmount = Number.isSafeInteger(depositTopUpIdr) && depositTopUpIdr >= 0
  if (!isAmount || depositTopUpIdr > quote.depositShortfallIdr) {
    throw new AppError('INVALID', 'Nominal tambahan deposit tidak valid')
  }
  if (depositTopUpIdr > 0) store.requirePermission('sales.checkout')
  const bundle = loadLeaseBundle(store, leaseId)
  return db.transaction(() =>
    withIdsOnce(db, `kos-renewal|${leaseId}|${countRenewals(db, leaseId)}`, () =>
      renewLeaseTx(store, bundle, request, quote),
    ),
  )
}

/** With those that came to nothing: their rows are still there, and a new renewal has its own. */
const countRenewals = (db: LocalDb, leaseId: string) =>
  db.selectOne<{ count: number }>(
    'SELECT count(*) AS count FROM kos_leases WHERE prev_lease_id = ?',
    [leaseId],
  )!.count

function renewLeaseTx(
  store: StoreService,
  bundle: LeaseBundle,
  request: RenewalRequest,
  quote: RenewalQuote,
): CreatedLease {
  const { db } = store
  const old = bundle.lease
  const created = createLease(store, renewedLease(db, bundle, request, quote))
  const next = loadKosLease(db, created.leaseId)
  const { depositTopUpIdr: amount } = request
  withIdsOfVersion([quote.depositMovedIdr, quote.depositSurplusIdr, amount], () => {
    moveDeposit(store, old, next, quote)
    if (amount > 0) {
      receiveHeldMoney(store, next.customer_id, {
        amount,
        at: nowIso(),
        method: 'CASH',
        note: `Tambahan uang jaminan ${next.number}`,
        refType: 'kos_deposit',
        refId: next.id,
      })
    }
  })
  endWithLease(db, bundle, lastDayToRenew(old))
  writeAudit(store, 'KOS_LEASE_RENEW', 'kos_leases', old.id, {
    new: next.id,
    months: request.months,
    start: quote.startOn,
    moved: quote.depositMovedIdr,
    release: quote.depositSurplusIdr,
    topUp: request.depositTopUpIdr,
  })
  return created
}

/** All that was agreed goes on, but for who and what leaves with the old lease. */
function renewedLease(
  db: LocalDb,
  { lease, occupants, vehicles }: LeaseBundle,
  { months }: RenewalRequest,
  quote: RenewalQuote,
): NewLeaseInput {
  const endOn = lastDayToRenew(lease)
  const history = termsOfLease(db, lease)
  const { document, terms } = lastTerms(history, endOn)
  const ruleOf = (rule: unknown) => (isObject(rule) ? rule : null)
  const further = occupants.filter(({ role }) => role === 'TAMBAHAN')
  const staying = further.filter(({ to_on }) => !to_on || to_on >= endOn)
  const isAlone = further.length > 0 && staying.length === 0
  return {
    ...plainLease,
    unitId: lease.unit_id,
    customerId: lease.customer_id,
    occupantIds: staying.map(({ customer_id }) => customer_id),
    periodMonths: months,
    startOn: quote.startOn,
    monthlyIdr: quote.monthlyIdr,
    periodPriceIdr: months > 1 ? quote.periodPriceIdr : null,
    dueRule: terms.due.rule,
    electricity: ruleOf(document.electricity),
    water: ruleOf(document.water),
    fees: feesOf(document).filter(({ code }) => code !== FURTHER_PERSON || !isAlone),
    vehicles: vehicles
      .filter(({ to_on }) => !to_on || to_on > endOn)
      .map(({ fee_code, plate, kind, note }) => ({
        feeCode: fee_code || null,
        plate: plate || '-',
        kind,
        note,
      })),
    depositIdr: quote.agreedDepositIdr,
    renewedLeaseId: lease.id,
    billingStartOn: firstUnpaidDay(db, lease, history, endOn),
  }
}

const feesOf = ({ fees }: TermsDocument) =>
  (Array.isArray(fees) ? fees : [])
    .filter(isObject)
    .map((fee) => ({ code: String(fee.code), qty: Number(fee.qty ?? 1), before: fee }))

/**
 * Where bills follow a day of the month, the last one may have taken the whole month in which the
 * lease ends: nobody pays for the same days twice. null: only up to that end.
 */
function firstUnpaidDay(
  db: LocalDb,
  { schedule_id }: KosLease,
  history: readonly ScheduleTerms[],
  endOn: Day,
): Day | null {
  const { start_on: startOn } = loadBillSchedule(db, schedule_id!)
  // The house had this lease paid before it used the app, maybe for some time beyond its end.
  if (startOn > endOn) return startOn
  const schedule = { startOn, endOn, moveOutOn: null }
  const last = walkPeriods(schedule, termsOn(history, startOn), endOn).at(-1)
  if (!last) return null
  return endsByDays(last, termsOn(history, last.from).rent) ? null : last.bound.next
}

/** What comes in goes first: while another phone has spent the tenant's money, a deposit still moves. */
function moveDeposit(store: StoreService, old: KosLease, next: KosLease, quote: RenewalQuote) {
  const at = nowIso()
  const move = (amount: number, lease: KosLease | null, note: string) =>
    postCustomerCredit(store, {
      customerId: next.customer_id,
      kind: 'ADJUST',
      amount,
      ...(lease && { refType: 'kos_deposit', refId: lease.id }),
      note,
      at,
    })
  const { depositMovedIdr: moved, depositSurplusIdr: surplus } = quote
  if (moved > 0) {
    move(moved, next, `Deposit pindahan dari ${old.number}`)
    move(-moved, old, `Deposit pindah ke ${next.number}`)
  }
  if (surplus > 0) {
    const note = `Kelebihan deposit jadi saldo ${old.number}`
    move(surplus, null, note)
    move(-surplus, old, note)
  }
}

/** Who lives there and what is parked belongs to the new lease from its first day on. */
function endWithLease(db: LocalDb, { occupants, vehicles }: LeaseBundle, to_on: Day) {
  for (const vehicle of vehicles) {
    if (!vehicle.to_on || vehicle.to_on > to_on) {
      changeRow(db, 'kos_lease_vehicles', vehicle, { to_on })
    }
  }
  for (const occupant of occupants) {
    if (!occupant.to_on) changeRow(db, 'kos_lease_occupants', occupant, { to_on })
  }
}
