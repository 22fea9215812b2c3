/*
 * Gathers from the local database what fills the places of a contract's template, as finished
 * text. valuesOfLease starts from a loaded lease bundle and adds the owner, the first terms of the
 * lease's schedule, the booking money, the house rules and the transfer accounts. Where something
 * is lacking it gives a dash or a phrase, because a place without a value would be printed with
 * its braces. Nothing is written or kept here, so the values follow the rows, the settings and the
 * day of the call.
 */
import { readPaymentSettings } from '../../admin/business/payment-settings'
import { loadScheduleTerms } from '../../billing/terms/schedule-terms'
import type { LocalDb } from '../../db/local-db'
import { findRow } from '../../db/rows'
import type { Row } from '../../db/schema/tables'
import { businessToday } from '../../store/business-zone'
import type { StoreService } from '../../store/store-service'
import { shortDateText } from '../../values/days'
import { isObject } from '../../values/json'
import { rupiahText } from '../../values/money'
import { identityDoc } from '../identity/identity-docs'
import { holderName, type LeaseBundle, loadLeaseBundle } from '../leases/lease-bundle'
import { leasePeriodLabel } from '../leases/lease-period-text'
import { unitTypeProfileForUnit } from '../rooms/room-records'
import { unitTypeDescription } from '../rooms/rooms'
import { houseRuleLines } from '../settings/house-rules'
import { enabledRentKinds } from '../settings/kos-settings'
import { utilityRuleText } from '../settings/utility-rules'
import {
  bookingRuleSentence,
  dueSentence,
  feesSentence,
  lateFeeSentence,
  none,
  rentPeriodWord,
} from './contract-sentences'

/** What fills the places of the contract's template; their names are the template's own. */
export type ContractValues = ReturnType<typeof valuesOfLease>

/**
 * For callers that have only the id. Those that also need the unit load the bundle themselves and
 * call valuesOfLease.
 */
export const contractValues = (store: StoreService, leaseId: string) =>
  valuesOfLease(store.db, loadLeaseBundle(store, leaseId))

export function valuesOfLease(db: LocalDb, bundle: LeaseBundle) {
  const { lease, unit, occupants, vehicles } = bundle
  const profile = unitTypeProfileForUnit(db, unit)
  // The names keep the order of the bundle and become part of the text that is hashed, so that
  // order must not differ between phones.
  const others = occupants.filter(({ role }) => role === 'TAMBAHAN')
  // A vehicle with a last day is left out, even if that day is still to come.
  const parked = vehicles.filter(({ to_on }) => !to_on)
  // The keys must match the places in the template. contractTextHash blanks tanggal, hp,
  // no_ktp_samar and rekening; a new value that depends on the day, the phone or the user has to
  // be blanked there too, or the same contract gets different hashes. aturan_kos holds several
  // lines, which documentOf splits after filling them in.
  return {
    nomor_kontrak: lease.number,
    tanggal: shortDateText(businessToday(db)),
    ...ownerValues(db, unit.location_id),
    nama: holderName(bundle),
    hp: occupants[0]?.phone || '-',
    no_ktp_samar: maskedIdentityNumber(db, lease.customer_id),
    penghuni_tambahan: others.map(({ name }) => name).join(', ') || none,
    kamar: unit.code,
    jenis_kamar: profile.name,
    fasilitas: unitTypeDescription(profile),
    tanggal_mulai: shortDateText(lease.start_on),
    tanggal_selesai: lease.end_on
      ? shortDateText(lease.end_on)
      : 'salah satu pihak berhenti dengan pemberitahuan sesuai Pasal 8',
    lama_sewa: leasePeriodLabel(lease.period_months).toLowerCase(),
    ...termsValues(db, lease),
    kendaraan: parked.map(({ plate }) => plate).join(', ') || none,
    deposit: moneyOrNone(lease.deposit_idr),
    tanda_jadi: moneyOrNone(bookingMoneyReceived(db, lease.id)),
    aturan_tanda_jadi: bookingRuleSentence(lease.booking_rule),
    pemberitahuan_berhenti: String(lease.notice_days ?? 30),
    aturan_kos: houseRuleLines(db, unit)
      .map((rule) => `- ${rule}`)
      .join('\n'),
    tamu_menginap: 'mengikuti aturan kos di atas',
    rekening: transferAccounts(db),
    jenis_unit: rentedUnitKind(db),
  }
}

const moneyOrNone = (amountIdr: number) => (amountIdr > 0 ? rupiahText(amountIdr) : none)

function ownerValues(db: LocalDb, locationId: string | null) {
  // The oldest row counts, and the id breaks a tie, so phones with the same rows name the same
  // business. The owner below is chosen the same way.
  const profile = db.selectOne<Row<'business_profile'>>(
    'SELECT * FROM business_profile ORDER BY created_at, id LIMIT 1',
  )
  const owner = db.selectOne<{ name: string }>(
    `SELECT u.name FROM users u JOIN roles r ON r.id = u.role_id
     WHERE r.system_role = 'OWNER' AND u.deleted_at IS NULL ORDER BY u.created_at, u.id LIMIT 1`,
  )
  const location = findRow(db, 'locations', locationId)
  // With || an empty text falls through just as null does. The name of the kos is taken from the
  // business first and then from the location, the address the other way round.
  return {
    nama_pemilik: owner?.name || profile?.name || '-',
    hp_pemilik: profile?.phone || '-',
    nama_kos: profile?.name || location?.name || '-',
    alamat_kos: location?.address || profile?.address || '-',
    kota: location?.city_name || '-',
  }
}

/** Only the phone that took the identity card knows its number. */
const maskedIdentityNumber = (db: LocalDb, customerId: string) =>
  identityDoc(db, customerId)?.nik_masked || '-'

/** A contract is made for the first terms; what changes later doesn't change what was signed. */
function termsValues(
  db: LocalDb,
  { schedule_id, period_months }: Pick<Row<'kos_leases'>, 'schedule_id' | 'period_months'>,
) {
  // Without a schedule, or with one that has no terms, the contract can still be made: the rent
  // reads Rp0, the due day "-" and the days of grace 0.
  const first = schedule_id ? loadScheduleTerms(db, schedule_id)[0] : undefined
  const { terms, document } = first ?? {}
  // From two months on the price is that of the whole period: 12 months for 11.000.000 read
  // "Rp11.000.000" and "tahun". Periods of 0 and 1 take the monthly price, which fits the "bulan"
  // of rentPeriodWord.
  const rentIdr = period_months < 2 ? terms?.rent.monthlyIdr : terms?.rent.periodPriceIdr
  const rule = (stored: unknown) => (isObject(stored) ? stored : {})
  // Electricity counts as TOKEN only where there are no terms at all. Terms that merely lack the
  // rule pass {} on, as water does in both cases.
  return {
    harga_sewa: rupiahText(rentIdr ?? 0),
    periode_bayar: rentPeriodWord(period_months),
    jatuh_tempo: dueSentence(terms?.due),
    tenggang: String(terms?.graceDays ?? 0),
    denda: lateFeeSentence(terms?.late),
    listrik: utilityRuleText(
      'electricity',
      document ? rule(document.electricity) : { mode: 'TOKEN' },
    ),
    air: utilityRuleText('water', rule(document?.water)),
    biaya_lain: feesSentence(terms?.fees ?? []),
  }
}

/** Also what was given back since. */
const bookingMoneyReceived = (db: LocalDb, leaseId: string) =>
  db.selectOne<{ sum: number }>(
    `SELECT coalesce(sum(amount), 0) AS sum FROM customer_credits
     WHERE ref_type = 'kos_booking' AND ref_id = ? AND amount > 0`,
    [leaseId],
  )?.sum ?? 0

/** "Bank Satu · 1234567890 · a.n. Sari Dewi; Bank Dua · 555" */
const transferAccounts = (db: LocalDb) =>
  readPaymentSettings(db)
    .transferAccounts.map(({ bank, number, holder }) =>
      [bank, number, holder && `a.n. ${holder}`].filter(Boolean).join(' · '),
    )
    .join('; ') || 'rekening yang tertulis di tagihan'

function rentedUnitKind(db: LocalDb) {
  // The settings of the business decide, not the unit of the lease: with both kinds enabled, or
  // neither, the word is RUMAH.
  const kinds = enabledRentKinds(db)
  return kinds.includes('APARTEMEN') && !kinds.includes('KONTRAKAN') ? 'UNIT APARTEMEN' : 'RUMAH'
}
