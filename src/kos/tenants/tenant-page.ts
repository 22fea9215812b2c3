/*
 * Builds everything the page of one tenant shows as ready texts and amounts. The customer id is
 * first resolved to the current record, then the tenant's details are loaded once, and the helpers
 * make rooms, money, facts and lease rows from them. The leases come newest first, and the room
 * helpers rely on that order to tell the beginning of a stay from its end. Money, chat and erasure
 * become null where the viewer lacks the right, so the rest of the page still loads.
 */
import { resolveMergedCustomerId } from '../../backoffice/customers/merged-customers'
import { paymentMethodLabel } from '../../billing/billing-settings'
import type { BillInvoice } from '../../billing/invoices/invoice-rows'
import { isIssuedStatus } from '../../billing/invoices/invoice-status'
import type { LocalDb } from '../../db/local-db'
import { erasedTenant } from '../../db/schema/erased'
import { businessToday } from '../../store/business-zone'
import type { StoreService } from '../../store/store-service'
import { shortDateText } from '../../values/days'
import { groupBy } from '../../values/group-by'
import { rupiahText } from '../../values/money'
import { dueNow, listKosInvoices } from '../billing/kos-invoices'
import { offeredBillPayMethods } from '../billing/payments/pay-methods'
import { lateUnissued } from '../billing/ready-bills'
import { tenantIdentityState } from '../identity/identity-docs'
import { leaseStatusLabel } from '../leases/lease-texts'
import { tenantCredit } from '../tenancies/held-money'
import { leasesOfTenancy } from '../tenancies/same-tenancy'
import { checkTenantErasable } from './erase-refusal'
import { mayErase } from './erase-tenant'
import { type TenantBalance, tenantBalance } from './tenant-balance'
import { loadTenantDetail, type TenantDetail, type TenantLease } from './tenant-detail'

export type TenantPage = ReturnType<typeof tenantPage>

/** All that the page of a tenant shows; also a merged record leads to who the person is now. */
export function tenantPage(store: StoreService, customerId: string) {
  // Has to come first, since every section below is read by this id. The page returns it too, and
  // it may differ from the id asked for.
  const id = resolveMergedCustomerId(store.db, customerId)
  const detail = loadTenantDetail(store, id)
  const { name, phone, contactHidden } = detail.customer
  return {
    id,
    name,
    canEdit: store.hasPermission('customers.manage'),
    rooms: roomsOf(store, detail.leases),
    money: moneyOf(store, id, detail.leases),
    facts: factsOf(detail),
    /** null: there is no number, or it is not for this person to see. */
    chat: phone && !contactHidden ? { phone, text: `Halo ${name}, ` } : null,
    leases: detail.leases.map(leaseRow),
    identity: tenantIdentityState(store, id),
    erase: mayErase(store) ? eraseOffer(store, id, name) : null,
  }
}

/** Where the tenant lives or is going to live, and until when. */
function roomsOf({ db }: StoreService, leases: readonly TenantLease[]) {
  const today = businessToday(db)
  // has_room null, where nobody knows, counts as no room. The last day still counts: whoever is
  // part of the lease until today is shown today.
  const open = leases.filter(({ has_room, to_on }) => has_room && (!to_on || to_on >= today))
  // A renewed lease and the next one are one stay.
  const stays = [...groupBy(open, ({ unit_id }) => unit_id)]
  // Whoever has moved on to another room lives there, whether the old one is settled or not.
  const isOver = ([last]: readonly TenantLease[]) =>
    (last!.move_out_on ?? last!.end_on ?? today) < today
  // Looks at both ends of the stay: its newest lease must not be over, and its oldest must have
  // begun and be no mere booking. A stay without any end date is never over.
  const isCurrent = (stay: readonly TenantLease[]) =>
    !isOver(stay) && stay.at(-1)!.status !== 'DIPESAN' && (stay.at(-1)!.start_on ?? '') <= today
  // A stay that is over is hidden only if another is current. With A1 ended 3 days ago and B1
  // begun 2 days ago, just B1 is shown; without B1, A1 remains, as the tenant may still be there.
  const hasMovedOn = stays.some(([, stay]) => isCurrent(stay))
  const shown = stays.filter(([, stay]) => !(hasMovedOn && isOver(stay)))
  return shown.map(([unitId, stay]) => {
    // Newest first, so the last element is where the stay begins. Title and start come from it,
    // the end from the newest: leases ending in 9 and in 40 days give the date in 40 days.
    const [first, last] = [stay.at(-1)!, stay[0]!]
    const isBooking = first.status === 'DIPESAN'
    const lives = !isBooking && (first.start_on ?? '') <= today
    // A set move-out day outranks the end of the contract. With neither, the text is left out.
    const until = last.move_out_on ?? last.end_on
    const untilText =
      until && `${last.move_out_on ? 'keluar' : 'kontrak sampai'} ${shortDateText(until)}`
    return {
      unitId,
      title: `${lives ? 'Tinggal di' : isBooking ? 'Memesan' : 'Akan masuk'} ${roomName(first)}`,
      details: isBooking
        ? `Dipesan sampai ${shortDateText(first.booked_until)}`
        : joined(
            `${lives ? 'Sejak' : 'Mulai'} ${shortDateText(beginOfStay(db, first, leases))}`,
            untilText,
          ),
    }
  })
}

/** A lease may continue earlier ones; they are given newest first. */
function beginOfStay(db: LocalDb, lease: TenantLease, leases: readonly TenantLease[]) {
  // Being newest first, the last match is the earliest lease. Only the tenant's own leases are
  // searched, so time before they joined a tenancy doesn't count as theirs.
  const tenancy = leasesOfTenancy(db, lease.id).map(({ id }) => id)
  return leases.findLast(({ id }) => tenancy.includes(id))?.start_on ?? null
}

const roomName = ({ unit_code }: TenantLease) =>
  unit_code === null ? 'kamar yang tidak ditemukan' : `kamar ${unit_code}`

/** null: not for this person to see, or there never was anything to pay. */
function moneyOf(store: StoreService, customerId: string, leases: readonly TenantLease[]) {
  if (leases.length === 0 || !store.hasPermission('services.operate')) return null
  const { db } = store
  // Only leases the tenant answers for (PENANGGUNG) bring bills; an additional occupant gets none.
  // The order by due date matters, because the next bill is simply the first unissued one.
  const open = db.select<Pick<BillInvoice, 'id' | 'status' | 'due_on'>>(
    `SELECT i.id, i.status, i.due_on
     FROM kos_leases l JOIN bill_invoices i ON i.schedule_id = l.schedule_id
     WHERE l.id IN (SELECT value FROM json_each(?)) AND i.deleted_at IS NULL
       AND i.status NOT IN ('PAID', 'VOID') ORDER BY i.due_on`,
    [JSON.stringify(leases.filter(({ role }) => role === 'PENANGGUNG').map(({ id }) => id))],
  )
  const unpaid = open.filter(({ status }) => isIssuedStatus(status))
  const next = open.find(({ status }) => !isIssuedStatus(status))
  const bills = listKosInvoices(store, { ids: unpaid.map(({ id }) => id) })
  const pending = open.filter((bill) => !unpaid.includes(bill)).map(({ id }) => id)
  // If one of these is late, the line about the next bill is dropped further down, so that
  // something overdue isn't announced as still to come.
  const [late] = lateUnissued(db, listKosInvoices(store, { ids: pending }))
  // The 0 is needed for a tenant without unpaid bills: Math.max of nothing is -Infinity.
  const daysLate = Math.max(0, ...bills.map((bill) => bill.daysLate))
  // The shortfall shown under held is taken from here, not from tenantBalance, which reports 0 for
  // it as long as a lease runs.
  const { heldIdr, freeIdr, overspentIdr } = tenantCredit(db, customerId)
  const balance = tenantBalance(db, customerId)
  const leftIdr = balance.debtIdr
  return {
    isLate: daysLate > 0,
    unpaid:
      bills.length > 0
        ? {
            title: `Belum dibayar ${rupiahText(bills.reduce((sum, bill) => sum + dueNow(bill), 0))}`,
            details: joined(`${bills.length} tagihan`, daysLate > 0 && `telat ${daysLate} hari`),
            canPay: store.hasPermission('sales.checkout'),
          }
        : null,
    /** Such as what a deposit did not cover. */
    left: leftIdr > 0 ? `Sisa di luar tagihan ${rupiahText(leftIdr)}` : null,
    /** What fell due without a bill that was sent, and their credit doesn't pay. */
    unsent: late ? `Tagihan ${shortDateText(late.row.invoice.due_on)} belum terbit` : null,
    next: next && !late && `Tagihan berikutnya jatuh tempo ${shortDateText(next.due_on)}`,
    held: joined(
      heldIdr > 0 && `Deposit & tanda jadi ${rupiahText(heldIdr)}`,
      freeIdr > 0 && `Saldo ${rupiahText(freeIdr)}`,
      // Two phones may each have spent the same credit.
      overspentIdr > 0 && `Saldo kurang ${rupiahText(overspentIdr)}`,
    ),
    ...settlementOf(store, balance),
  }
}

/** What is paid beside the bills, and what goes back to somebody who has left. */
function settlementOf(store: StoreService, balance: TenantBalance) {
  // Offers only what takeDebt and payBackBalance would accept. Both compare the amount shown with
  // a fresh one and refuse if it differs, so owedIdr has to stay debt plus overspent credit, and
  // amountIdr has to stay returnableIdr.
  const { debtIdr, overspentIdr, creditIdr, returnableIdr } = balance
  const canTake = store.hasPermission('sales.checkout')
  // takeDebt refuses DEPOSIT, and SALDO is pointless without credit. For giving money back SALDO
  // is removed as well, since credit can't be paid out as credit.
  const methods = offeredBillPayMethods(store)
    .filter((code) => code !== 'DEPOSIT' && (code !== 'SALDO' || creditIdr > 0))
    .map((value) => ({ value, label: paymentMethodLabel(value) }))
  const owedIdr = debtIdr + overspentIdr
  return {
    /** null: nothing is owed, or it is not for this person to take. */
    take: canTake && owedIdr > 0 ? { owedIdr, creditIdr, methods } : null,
    giveBack:
      canTake && returnableIdr > 0 && store.hasPermission('services.manage')
        ? { amountIdr: returnableIdr, methods: methods.filter(({ value }) => value !== 'SALDO') }
        : null,
  }
}

function factsOf({ customer, profile, hasDataConsent }: TenantDetail) {
  const gender = profile?.gender && (profile.gender === 'L' ? 'Pria' : 'Wanita')
  // Lines without a value vanish in the end. The phone falls back to a dash and consent is always
  // answered, so these two remain. The emergency phone arrives already masked where it must be.
  const facts: [label: string, value: string | null | undefined][] = [
    ['Nama panggilan', profile?.nickname],
    ['No. HP', customer.phone || '-'],
    ['Jenis kelamin', gender],
    ['Kota asal', profile?.origin_city],
    ['Kampus / kantor', profile?.campus_or_work],
    ['Kontak darurat', joined(profile?.emergency_name, profile?.emergency_phone)],
    ['Persetujuan data', hasDataConsent ? 'Sudah' : 'Belum'],
  ]
  return facts.flatMap(([label, value]) => (value ? { label, value } : []))
}

function leaseRow({ id, number, status, role, start_on, unit_code }: TenantLease) {
  // Checked first, because without the lease its status and dates are missing, too. A lease whose
  // room alone is missing gets a normal row.
  if (number === null) {
    const details = 'Datanya tidak ada di HP ini. Mungkin belum tersinkron.'
    return { id, title: 'Kontrak tidak ditemukan', details, isMissing: true }
  }
  const part = role === 'PENANGGUNG' ? 'penanggung' : 'penghuni tambahan'
  return {
    id,
    title: `${unit_code === null ? 'Kamar tidak ditemukan' : `Kamar ${unit_code}`} · ${number}`,
    details: joined(leaseStatusLabel(status), part, shortDateText(start_on)),
    isMissing: false,
  }
}

const eraseOffer = (store: StoreService, customerId: string, name: string) => {
  // A reason against erasing takes the place of the text on what would be deleted. Somebody
  // already erased has the placeholder name and can't be erased again, even when nothing refuses.
  const refusal = checkTenantErasable(store, customerId)
  return {
    text:
      refusal ??
      'Nama, nomor HP, kontak darurat, KTP, tautan, plat, dan foto cek kondisi dihapus. Angka uang tetap tersimpan untuk pembukuan.',
    canErase: refusal === null && name !== erasedTenant,
  }
}

/**
 * Takes false as well, so that callers can write a condition before a text. If nothing is left the
 * result is an empty string, not null.
 */
const joined = (...parts: (string | false | null | undefined)[]) =>
  parts.filter(Boolean).join(' · ')
