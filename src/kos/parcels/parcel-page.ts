/*
 * Gathers what one parcel's page shows and which actions the signed-in person gets there.
 * parcelPage loads the parcel with its joined names, reads the claim, age, sync and code state
 * once, and derives the fields of the result from those flags and the person's permissions. The
 * helpers turn the same row into detail lines, hand-out terms, wrong payments and a trail. A null
 * or an empty list means that there is nothing to show or that this person may not do it. Pictures
 * travel as ids only; readPackagePhoto fetches one later, behind its own permission check.
 */
import type { PermissionKey } from '../../catalog/access-catalog'
import { asOptions, labelOf, moduleCatalog } from '../../catalog/module-catalog'
import type { LocalDb } from '../../db/local-db'
import { businessZone } from '../../store/business-zone'
import type { StoreService } from '../../store/store-service'
import { loadSyncSettings } from '../../store/sync-settings'
import { shortDateTimeText } from '../../values/days'
import { isText, readJsonObject } from '../../values/json'
import { rupiahText } from '../../values/money'
import { wrongCodBills } from '../charges/parcel-charges'
import { readKosPhoto } from '../photos/kos-photos'
import { buildingNames } from '../settings/kos-settings'
import { type WrongCodSale, wrongCodSales } from './cod-sales'
import { codToCollect, mayHandOut, NO_CASH_TEXT } from './hand-out'
import { keepsCash } from './intake'
import { packageClaimIsOpen } from './open-claims'
import { isFood, isWaiting, packageAgeState, packageSettings } from './parcel-age'
import { loadPackage, type PackageView } from './parcel-records'
import {
  packageKindLabel,
  packageOwnerUnknown,
  packageStatusLabel,
  packageWhoText,
} from './parcel-texts'
import { asksForCode } from './pickup-code'
import { packageTenants } from './tenant-notice'

const { packageClaimResults, packageCodModes, packageCodeTries, packageEvents } = moduleCatalog.kos

/**
 * Derived from the function's result, so a field renamed there shows up as a type error wherever
 * the page is used.
 */
export type ParcelPage = ReturnType<typeof parcelPage>

/** All that the page of a parcel shows, and what this person may do there. */
export function parcelPage(store: StoreService, packageId: string) {
  const { db } = store
  // Throws when the id is unknown or the parcel is deleted, so everything below can count on a
  // row.
  const parcel = loadPackage(store, packageId)
  const { row } = parcel
  const settings = packageSettings(db)
  const { remind, canDiscard } = packageAgeState(row, settings, businessZone(db))
  // An open claim drives three fields together: it fills claim, offers claimResults to a manager
  // and turns canClaim off, so that a second claim isn't offered before the first is settled.
  const isMissed = packageClaimIsOpen(db, packageId)
  const canOperate = store.hasPermission('services.operate')
  const canManage = store.hasPermission('services.manage')
  // The locked text is shown whoever looks, while canUnlock also needs the manage permission.
  const isLocked = row.status === 'TERKUNCI'
  const isHere = isWaiting(row.status)
  const isSynced = loadSyncSettings(db).enabled
  // Not the same as having a code: a parcel can carry one that the tenant was never told. Then
  // hasCode is true and asksCode false, and the page can accept a name and a proof instead.
  const asksCode = asksForCode(db, row)
  return {
    id: packageId,
    number: row.number,
    kind: row.kind,
    title: `${packageKindLabel(parcel)} · ${packageWhoText(parcel)}`,
    details: [
      buildingNames(db)(row.location_id),
      ...detailsOf(parcel, asksCode),
      remind && `Sudah lebih dari ${settings.foodWaitHours} jam di pos`,
    ].filter(Boolean) as string[],
    /** Of the parcel and its label, and of what was kept when it went. */
    photoIds: [row.photo_id, row.picked_proof_photo_id].filter((id) => id !== null),
    hasCode: Boolean(row.pickup_code),
    /** Otherwise whoever fetches it leaves a name and a proof. */
    asksCode,
    isSynced,
    canManage,
    lockedText: isLocked
      ? `Kode salah ${packageCodeTries} kali. Paket dikunci${isSynced ? ' dan pemilik sudah diberi tahu' : ''}.`
      : null,
    claim: isMissed ? { note: newestClaimNote(db, packageId) ?? row.claim_note } : null,
    wrongPayments: wrongPaymentsOf(store, row),
    handOut: mayHandOut(store, row) ? handOutOf(store, parcel) : null,
    recipientLabel:
      isHere && canOperate
        ? packageOwnerUnknown(parcel)
          ? 'Cocokkan pemiliknya'
          : 'Ubah penerima'
        : null,
    tenants: isHere ? packageTenants(store, parcel).map(({ id, name }) => ({ id, name })) : [],
    discardText:
      canDiscard && canOperate ? `Lewat batas simpan ${settings.foodKeepHours} jam` : null,
    canUnlock: isLocked && canManage,
    canClaim: !isMissed && canOperate,
    /** How a manager can settle the open claim. */
    claimResults: isMissed && canManage ? asOptions(packageClaimResults) : [],
    trail: trailOf(db, packageId),
  }
}

/** What people paid for it, or are asked to pay, who should not have got it. */
function wrongPaymentsOf(store: StoreService, { id: packageId, status }: PackageView['row']) {
  // The same payments are listed for a lost parcel and for one that went to the wrong person; only
  // the titles differ.
  const isLost = status === 'HILANG'
  // Takes sales and bills alike, since both carry a number and an amount.
  const text = ({ number, amountIdr }: WrongCodSale) => `${number} · ${rupiahText(amountIdr)}`
  // Without the permission the entry still stands in the list, but with a null path, so there is
  // no link to follow.
  const isOpenTo = (key: PermissionKey, path: string) => (store.hasPermission(key) ? path : null)
  return [
    ...wrongCodSales(store.db, packageId).map((sale) => ({
      id: sale.id,
      title: isLost ? 'COD paket hilang sudah dibayar' : 'COD dibayar orang yang salah',
      details: `${text(sale)}. Kembalikan uangnya lewat retur di Transaksi & retur.`,
      path: isOpenTo('sales.view', `/transaksi/${sale.id}`),
    })),
    ...wrongCodBills(store.db, packageId).map((bill) => ({
      id: bill.id,
      title: isLost ? 'COD paket hilang masuk tagihan' : 'COD masuk tagihan orang yang salah',
      details: `${text(bill)}. ${
        bill.isPaid
          ? 'Sudah lunas: beri potongan di tagihan berikutnya.'
          : 'Beri potongan di tagihan itu.'
      }`,
      path: isOpenTo('services.operate', `/tagihan/${bill.id}`),
    })),
  ]
}

function handOutOf(store: StoreService, { row }: PackageView) {
  // Nothing to collect means no refusal, even for somebody who keeps no cash. With 50,250 to
  // collect, that same person gets NO_CASH_TEXT.
  const codIdr = codToCollect(row)
  return {
    codIdr,
    /** Why this person can't hand it out. */
    refusal: codIdr > 0 && !keepsCash(store) ? NO_CASH_TEXT : null,
  }
}

/**
 * Parts that don't apply come back as null, false or an empty string. parcelPage filters those
 * out, so the result must not be shown without that filter.
 */
function detailsOf(parcel: PackageView, asksCode: boolean) {
  const { row, receiverName, handerName } = parcel
  const { recipient_name, courier, shelf, awb, cod_idr, pickup_code, picked_at } = row
  return [
    packageStatusLabel(parcel),
    recipient_name && `Tertulis: ${recipient_name}`,
    courier && `Kurir ${courier}`,
    shelf && `Rak ${shelf}`,
    awb && `Resi ${awb}`,
    `Diterima ${receiverName ?? '-'} · ${shortDateTimeText(row.created_at)}`,
    asksCode && 'Penghuni punya kode ambil 4 angka',
    !pickup_code && isFood(row.kind) && 'Tanpa kode ambil',
    (cod_idr ?? 0) > 0 && `COD ${rupiahText(cod_idr!)}: ${labelOf(packageCodModes, row.cod_mode)}`,
    picked_at &&
      [
        row.status === 'DIBUANG' ? 'Dibuang' : 'Diambil',
        shortDateTimeText(picked_at),
        row.picked_by_name && `oleh ${row.picked_by_name}`,
        handerName && `· diserahkan ${handerName}`,
      ]
        .filter(Boolean)
        .join(' '),
  ]
}

/**
 * Two different blanks: user_id is null when no staff member did it, userName is null when the id
 * matches no user.
 */
interface TrailRow {
  id: string
  at: string
  event: string
  user_id: string | null
  userName: string | null
}

/**
 * The LEFT JOIN keeps entries that have no user. Entries of the same moment are ordered by id, so
 * the trail doesn't change its order between two readings.
 */
const trailOf = (db: LocalDb, packageId: string) =>
  db
    .select<TrailRow>(
      `SELECT g.id, g.at, g.event, g.user_id, u.name AS userName
       FROM kos_package_logs g LEFT JOIN users u ON u.id = g.user_id
       WHERE g.package_id = ? AND g.deleted_at IS NULL ORDER BY g.at, g.id`,
      [packageId],
    )
    .map(({ id, at, event, user_id, userName }) => ({
      id,
      title: `${shortDateTimeText(at)} · ${labelOf(packageEvents, event)}`,
      who: user_id === null ? 'Penghuni (tautan)' : (userName ?? '-'),
    }))

/** What a tenant wrote on the web page stands only in the trail. */
function newestClaimNote(db: LocalDb, packageId: string) {
  // Sorts exactly the other way round from the trail, so this is the last claim that the trail
  // shows.
  const claim = db.selectOne<{ detail_json: string | null }>(
    `SELECT detail_json FROM kos_package_logs
     WHERE package_id = ? AND event = 'KLAIM' AND deleted_at IS NULL ORDER BY at DESC, id DESC LIMIT 1`,
    [packageId],
  )
  // A claim without a text note gives null here, and parcelPage then falls back to the claim_note
  // of the row.
  const { note } = readJsonObject(claim?.detail_json, 'kos_package_logs.detail_json')
  return isText(note) ? note : null
}

/** null: the picture is on another phone, or its time is over. */
export async function readPackagePhoto(store: StoreService, photoId: string) {
  // Checked before the read, so a person without the right is refused whether or not the picture
  // exists.
  store.requirePermission('services.operate')
  return readKosPhoto(store, 'PACKAGE', photoId)
}
