/*
 * Books a parcel that a courier brings. receivePackage stores the picture and hands over to
 * recordPackage, which can also be called alone. There the recipient is matched first, because the
 * COD check needs to know whether an owner was found. The cash for the courier, the parcel row,
 * its first log entry and the audit entry then belong to one transaction, so an error in any of
 * them leaves nothing half booked.
 */
import { moduleCatalog } from '../../catalog/module-catalog'
import { newRow } from '../../db/ids'
import { findRow, insertRow } from '../../db/rows'
import { isAutomaticShift, kosEnsureCashShift } from '../../pos/cash/kos-cash'
import { requireOpenShift } from '../../pos/cash/open-shifts'
import { shiftSummary } from '../../pos/cash/shift-summary'
import { moveShiftCash } from '../../pos/cash/shifts'
import { writeAudit } from '../../store/audit'
import type { StoreService } from '../../store/store-service'
import { AppError } from '../../values/app-error'
import { cleanPublicText } from '../../values/texts'
import { nextPhoneNumber } from '../leases/kos-document-numbers'
import { insertKosPhoto, type PhotoFile, saveKosPhoto } from '../photos/kos-photos'
import { jobRights, mayReceivePackages } from '../staff-jobs/staff-jobs'
import { isFood, packageSettings } from './parcel-age'
import { addPackageLog } from './parcel-records'
import { makePickupCode } from './pickup-code'
import { currentOccupants, matchPackageRecipient, type RecipientMatch } from './recipients'

const { packageKinds, packageCodModes, packageCodLine } = moduleCatalog.kos

/** What the courier brings, as typed. */
export interface PackageIntake {
  kind: string
  /**
   * Blank when the letters typed only served to pick the tenant.
   */
  recipientName: string
  unitId: string | null
  /** A tenant who was picked by name. */
  customerId: string | null
  courier: string | null
  shelf: string
  awb: string
  /** 0: nothing has to be paid for it. */
  codIdr: number
  /** null: as "HUBUNGI". */
  codMode: string | null
}

const invalid = (text: string, field: string) => new AppError('INVALID', text).at(field)

/** Takes a parcel from the courier, with its picture, and gives its id. */
export function receivePackage(
  store: StoreService,
  intake: PackageIntake,
  photo?: Uint8Array | null,
): Promise<string> {
  // Checked before a picture is stored for somebody who may not receive; recordPackage checks
  // again for its direct callers.
  requireReceiver(store)
  // Food and drinks may come without a picture. An empty byte array counts as no picture, like
  // null.
  if (!isFood(intake.kind) && !photo?.length) {
    throw invalid('Foto paket & label wajib untuk barang dan dokumen', 'photo')
  }
  // Without a picture the list is empty, and recordPackage takes an undefined file as a parcel
  // without one.
  return saveKosPhoto(store.phone.files, photo?.length ? [photo] : [], ([file]) =>
    recordPackage(store, intake, file),
  )
}

/** The rows of a parcel whose picture, if there is one, was stored before. */
export function recordPackage(
  store: StoreService,
  intake: PackageIntake,
  photo?: PhotoFile,
): string {
  requireReceiver(store)
  const { db, session } = store
  const { kind } = intake
  if (!packageKinds.some(({ code }) => code === kind)) throw invalid('Pilih jenis paket', 'kind')
  return db.transaction(() => {
    const match = matchPackageRecipient(intake, currentOccupants(db))
    // Throws on a bad amount or mode before a document number is drawn.
    const cod = codOf(store, intake, match)
    const row = newRow()
    const { id, created_at: at } = row
    const number = nextPhoneNumber(db, 'P')
    // Cleaned once, so that the parcel row and its MASUK entry carry the same words.
    const written = {
      recipientName: cleanPublicText(intake.recipientName, 80),
      courier: cleanPublicText(intake.courier, 40),
      shelf: cleanPublicText(intake.shelf, 20),
    }
    if (photo) insertKosPhoto(db, photo, { owner_type: 'PACKAGE', owner_id: id, kind: 'LABEL' })
    // HUBUNGI only notes the amount; the other modes take the cash out of the drawer now. It
    // happens inside the transaction, so a drawer with too little in it also stops the parcel from
    // being booked.
    if (cod && cod.mode !== 'HUBUNGI') payCourier(store, number, cod.amount, at)
    insertRow(db, 'kos_packages', {
      ...row,
      number,
      location_id: findRow(db, 'kos_units', match.unitId)?.location_id ?? null,
      kind,
      recipient_name: written.recipientName,
      unit_id: match.unitId,
      customer_id: match.customerId,
      received_by: session.userId,
      logged_by: session.userId,
      courier: written.courier,
      awb: cleanPublicText(intake.awb, 60),
      photo_id: photo?.id ?? null,
      shelf: written.shelf,
      cod_idr: cod?.amount ?? null,
      cod_mode: cod?.mode ?? null,
      pickup_code: isFood(kind) && !packageSettings(db).foodCode ? null : makePickupCode(),
    })
    const { unitId, owner } = match
    // parcelState tells nothing of a parcel whose trail lacks this entry. It shares its time with
    // the row and the cash movement, and leaves out cod when nothing has to be paid.
    addPackageLog(store, id, 'MASUK', { kind, unitId, owner, ...written, ...(cod && { cod }) }, at)
    writeAudit(store, 'KOS_PACKAGE_IN', 'kos_packages', id, { number, kind })
    return id
  })
}

/**
 * Two gates: the general permission for services, then the person's own right to take parcels.
 */
function requireReceiver(store: StoreService) {
  store.requirePermission('services.operate')
  if (!mayReceivePackages(store)) {
    const text = 'Anda tidak diberi izin menerima paket. Hubungi pemilik kos.'
    throw new AppError('FORBIDDEN', text)
  }
}

/** Whether this person keeps the cash that couriers get and tenants pay back. */
export const keepsCash = (store: StoreService) =>
  store.hasPermission('sales.checkout') && jobRights(store)?.parcelCash !== false

/** What somebody may do about a parcel that has to be paid for. */
export const codModesFor = (store: StoreService) =>
  packageSettings(store.db).codAdvance && keepsCash(store)
    ? packageCodModes
    : packageCodModes.filter(({ code }) => code === 'HUBUNGI')

/** undefined: there is nothing to pay. */
function codOf(store: StoreService, { codIdr, codMode }: PackageIntake, { owner }: RecipientMatch) {
  // The safe integer test also refuses NaN, infinity and fractions such as 50000.5. Zero passes
  // and means that nothing has to be paid.
  if (!Number.isSafeInteger(codIdr) || codIdr < 0)
    throw invalid('Isian paket belum benar', 'codIdr')
  if (codIdr === 0) return undefined
  // An empty string falls back to HUBUNGI too, not only null.
  const mode = codMode || 'HUBUNGI'
  if (!packageCodModes.some(({ code }) => code === mode)) {
    throw invalid('Isian paket belum benar', 'codMode')
  }
  // Leaves before the checks on settings and cash rights, since no money moves. Whoever may
  // receive parcels may therefore note a COD amount.
  if (mode === 'HUBUNGI') return { amount: codIdr, mode }
  // codModesFor already hides these modes from the form, but the mode arrives with the intake and
  // the setting may have changed since the form was built.
  if (!packageSettings(store.db).codAdvance) {
    const text = 'Talangan COD belum dinyalakan pemilik. Hubungi penghuni dulu.'
    throw invalid(text, 'codMode')
  }
  // An advance that goes on a bill needs somebody to bill.
  if (mode === 'TAGIHAN' && owner === 'UNKNOWN') {
    const text = 'Talangan masuk tagihan butuh penerima yang jelas. Pilih kamar atau penghuni.'
    throw invalid(text, 'recipientName')
  }
  if (!keepsCash(store)) {
    throw new AppError('FORBIDDEN', 'Talangan COD hanya oleh petugas yang memegang kas')
  }
  return { amount: codIdr, mode }
}

function payCourier(store: StoreService, number: string, amount: number, at: string) {
  // Has to come before the check for an open shift, which throws when there still is none.
  kosEnsureCashShift(store)
  const shift = requireOpenShift(store, 'NO_OPEN_SHIFT', 'Buka shift dulu untuk menalangi COD')
  // Nobody counted what lay in the drawer of a shift that opened by itself.
  if (!isAutomaticShift(shift) && shiftSummary(store.db, shift).expectedCash < amount) {
    // Exactly enough will do: with 50,000 expected in the drawer a COD of 50,000 is paid, with
    // 49,999 it is refused.
    throw new AppError('INVALID', 'Kas di laci tidak cukup untuk talangan COD')
  }
  const reason = packageCodLine.replaceAll('{nomor}', number)
  moveShiftCash(store, { shiftId: shift.id, type: 'OUT', amount, at, reason })
}
