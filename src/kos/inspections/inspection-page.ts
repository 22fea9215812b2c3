/*
 * Turns a stored check into what the screen shows: texts, flags for what may still be done, and
 * one entry for each row. inspectionPage checks the permission, loads the bundle and hands it down
 * to the row functions, which read from it and write nothing. A row becomes either a meter entry
 * or a thing with a condition, and only a thing in a move-out check carries a comparison with
 * move-in and a deduction. The flags rest on two states of the bundle: done and locked.
 */
import { moduleCatalog } from '../../catalog/module-catalog'
import type { LocalDb } from '../../db/local-db'
import type { StoreService } from '../../store/store-service'
import { shortDateText } from '../../values/days'
import { isText } from '../../values/json'
import { milliText } from '../charges/meter-usage'
import { holderName, loadLeaseBundle } from '../leases/lease-bundle'
import { hasTenantPage } from '../messages/tenant-link'
import { loadKosUnit } from '../rooms/room-records'
import { storedKosSetting } from '../settings/kos-settings'
import { conditionsOf, MAX_ITEM_PHOTOS } from './change-item'
import {
  deductionCheck,
  deductionProblem,
  deductionProblemTexts,
  isDamagedCondition,
} from './deductions'
import { inspectionApprovalState } from './inspection-agreement'
import {
  type InspectionBundle,
  type InspectionItem,
  isDone,
  isLocked,
  itemPhotoIds,
  loadInspection,
} from './inspection-records'
import { readingsAround } from './meter-entries'
import { meterOfRow } from './meter-rows'

/**
 * Both types follow what inspectionPage returns, so a field changed there changes for their users
 * as well.
 */
export type InspectionPage = ReturnType<typeof inspectionPage>
export type InspectionRow = InspectionPage['rows'][number]

const kindLabels: Record<string, string> = {
  MASUK: 'Cek masuk',
  KELUAR: 'Cek keluar',
  RUTIN: 'Cek rutin',
}

export function inspectionPage(store: StoreService, inspectionId: string) {
  store.requirePermission('services.operate')
  const { db } = store
  const bundle = loadInspection(db, inspectionId)
  const { inspection, items } = bundle
  const isMoveIn = inspection.kind === 'MASUK'
  const isAgreed = inspection.status === 'DISETUJUI'
  // Open isn't the opposite of done. A finished check stays open until the tenant agrees or the
  // settlement locks it, and signing at move-in is possible just in that span.
  const isOpen = !isLocked(bundle)
  const { code } = loadKosUnit(db, inspection.unit_id)
  return {
    id: inspectionId,
    title: `${kindLabels[inspection.kind] ?? 'Cek kondisi'} · ${code}`,
    isDone: isDone(bundle),
    progress: isAgreed
      ? 'Disetujui penghuni'
      : isDone(bundle)
        ? 'Cek selesai'
        : `Isi ${items.filter(isFilled).length} dari ${items.length} baris`,
    answer: isMoveIn && !isAgreed ? inspectionApprovalState(bundle) : null,
    /** What the tenant wrote about it on the web page. */
    remarks: [...new Set(bundle.template.remarks.map(({ note }) => note).filter(isText))],
    /** null: nothing is left to fill. */
    fillLabel:
      isOpen && !isDone(bundle)
        ? inspection.kind === 'KELUAR'
          ? 'Sisanya sama seperti saat masuk'
          : 'Sisanya baik'
        : null,
    canFinish: isOpen && !isDone(bundle),
    /** null: there is nothing to agree on. */
    signing:
      isOpen && isDone(bundle) && isMoveIn && inspection.lease_id
        ? {
            statement: `Kamar ${code}: ${items.length} baris cek masuk.`,
            name: holderName(loadLeaseBundle(store, inspection.lease_id)),
            /** What is stored here reaches the tenant's page. */
            hasLink: hasTenantPage(db, inspection.lease_id),
          }
        : null,
    rows: items.map((item) => rowOf(db, bundle, item)),
  }
}

/**
 * Compared with null and not by truthiness, so a meter that shows 0 counts as filled. A row where
 * only the quantity or the note was changed doesn't count.
 */
const isFilled = (item: InspectionItem) =>
  item.condition !== null || (meterOfRow(item) !== undefined && item.meter_value_milli !== null)

/**
 * Exactly one of meter and thing is set, so a caller can tell the two sorts of row apart by the
 * null. A meter row takes no more photos once the check is done, while a thing takes them until
 * the check is locked or has MAX_ITEM_PHOTOS.
 */
function rowOf(db: LocalDb, bundle: InspectionBundle, item: InspectionItem) {
  const { id, code, label, note, qty } = item
  const isOpen = !isLocked(bundle)
  const meter = meterOfRow(item)
  const photoIds = itemPhotoIds(item)
  return {
    id,
    code,
    label,
    title: (qty ?? 1) > 1 ? `${label} (${qty})` : label,
    note: note ?? '',
    photoIds,
    canChange: isOpen,
    canAddPhoto: isOpen && photoIds.length < MAX_ITEM_PHOTOS && !(meter && isDone(bundle)),
    photoLabel: `Foto (${photoIds.length}/${MAX_ITEM_PHOTOS})`,
    /** null: a row that isn't counted by hand. */
    keys: code === 'kunci' ? (qty ?? 1) : null,
    ...(meter
      ? { meter: meterEntryOf(db, bundle, item), thing: null }
      : { meter: null, thing: thingOf(bundle, item) }),
  }
}

/**
 * At move-out the value can still be corrected after the check is done, until it is locked; the
 * other kinds close their meters on finishing. The lower bound also applies at move-out only, and
 * not to TOKEN_KWH: with a last reading of 1,000 kWh, lowestMilli is 1000000.
 */
function meterEntryOf(db: LocalDb, bundle: InspectionBundle, item: InspectionItem) {
  const { kind } = bundle.inspection
  const isClosing = kind === 'KELUAR'
  const { last } = readingsAround(db, bundle, item)
  // moveInItems is empty unless this is a check at move-out, so the other kinds get null here.
  const atMoveIn = bundle.moveInItems.get(item.code)?.meter_value_milli ?? null
  const meter = meterOfRow(item)
  // The stored setting is asked for last, after the cheaper conditions, and only a plain true
  // makes the photo compulsory.
  const isPhotoMissing =
    kind !== 'RUTIN' &&
    meter !== 'TOKEN_KWH' &&
    !isDone(bundle) &&
    itemPhotoIds(item).length === 0 &&
    storedKosSetting(db).meterPhotoRequired === true
  return {
    value: item.meter_value_milli === null ? null : milliText(item.meter_value_milli),
    atMoveIn: atMoveIn === null ? null : `Saat masuk ${milliText(atMoveIn)}`,
    canRead: !isLocked(bundle) && (!isDone(bundle) || isClosing),
    isPhotoMissing,
    lastText: last
      ? `Terakhir ${milliText(last.valueMilli)} (${shortDateText(last.takenOn)})`
      : 'Belum ada angka sebelumnya',
    /** A value below it has to be explained; null: any value may be. */
    lowestMilli: isClosing && meter !== 'TOKEN_KWH' ? (last?.valueMilli ?? null) : null,
  }
}

function thingOf(bundle: InspectionBundle, item: InspectionItem) {
  const isMoveOut = bundle.inspection.kind === 'KELUAR'
  return {
    condition: item.condition,
    conditions: conditionsOf(bundle).map((value) => ({ value, label: conditionLabel(value) })),
    ...(isMoveOut
      ? { before: beforeOf(bundle, item), deduction: deductionOf(bundle, item) }
      : { before: null, deduction: null }),
  }
}

/**
 * A code that the catalog doesn't have is shown as it is, so a row with an unfamiliar condition
 * still has a text.
 */
export const conditionLabel = (code: string | null) =>
  code === null
    ? 'Belum diisi'
    : (moduleCatalog.kos.conditions.find((condition) => condition.code === code)?.label ?? code)

/**
 * Two gaps are kept apart: a row that the move-in check lacks reads "Tidak dicek saat masuk", one
 * that is there without a condition reads "Belum diisi".
 */
function beforeOf({ moveInItems }: InspectionBundle, item: InspectionItem) {
  const before = moveInItems.get(item.code)
  return {
    photoId: before ? (itemPhotoIds(before)[0] ?? null) : null,
    condition: before ? conditionLabel(before.condition) : 'Tidak dicek saat masuk',
    conditionNow: conditionLabel(item.condition),
  }
}

/**
 * An amount of 0 means that nothing is proposed, so no problem is shown for it. With 50,000
 * proposed for a lost key and no photo, deductionProblem gives NO_PHOTO and the row shows
 * "Tambahkan foto dulu"; set back to 0, the text goes away.
 */
function deductionOf(bundle: InspectionBundle, item: InspectionItem) {
  const check = deductionCheck(bundle, item)
  const problem = deductionProblem(check, bundle.template.electricity)
  return {
    amountIdr: check.amountIdr,
    wasDamaged: isDamagedCondition(check.conditionAtMoveIn),
    canPropose:
      !isLocked(bundle) && (item.condition === 'RUSAK_BARU' || item.condition === 'HILANG'),
    /** Why the settlement wouldn't charge what is proposed. */
    problem: check.amountIdr !== 0 && problem ? deductionProblemTexts[problem] : null,
  }
}
