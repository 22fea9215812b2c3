/*
 * Changes the rows of an inspection as long as it is not locked: their condition, note, quantity,
 * meter value, proposed deduction and photos. Each change loads the inspection inside a
 * transaction, checks the lock, writes the rows and then hands the inspection to changeContent.
 * Changing, filling, adding a photo and reading one all require the same permission first.
 */
import { changeRow, requireRow } from '../../db/rows'
import { writeAudit } from '../../store/audit'
import { isModuleOn } from '../../store/module-flags'
import type { StoreService } from '../../store/store-service'
import { AppError } from '../../values/app-error'
import { insertKosPhoto, readKosPhoto, saveKosPhoto } from '../photos/kos-photos'
import { deductionCheck, deductionProblem, deductionProblemTexts } from './deductions'
import {
  changeContent,
  checkUnlocked,
  type InspectionBundle,
  type InspectionItem,
  itemPhotoIds,
  loadInspection,
} from './inspection-records'
import { checkMeterEntry, type MeterEntry, noteMeterEntry } from './meter-entries'
import { meterOfRow } from './meter-rows'

export interface InspectionItemChanges {
  condition?: string
  /** An empty one is taken away. */
  note?: string
  qty?: number
  meter?: MeterEntry
  /** Proposed to be kept from the deposit; 0 takes the proposal back. */
  deductIdr?: number
}

/**
 * A longer note is cut to this length, not refused.
 */
const MAX_NOTE = 300
export const MAX_ITEM_PHOTOS = 3

/** Changes what is given and leaves the rest of the row. */
export function changeInspectionItem(
  store: StoreService,
  itemId: string,
  changes: InspectionItemChanges,
) {
  store.requirePermission('services.operate')
  const { db } = store
  const { condition, note, qty, meter, deductIdr } = changes
  db.transaction(() => {
    const { bundle, item } = loadItem(store, itemId)
    checkUnlocked(
      bundle,
      bundle.inspection.kind === 'KELUAR'
        ? 'Hitung keluar sudah selesai. Cek ini tidak bisa diubah.'
        : 'Cek ini sudah disetujui penghuni. Tidak bisa diubah.',
    )
    // The valid conditions depend on the kind of inspection: SAMA is accepted for KELUAR and
    // refused for the others.
    if (condition !== undefined && !conditionsOf(bundle).includes(condition)) {
      throw new AppError('INVALID', 'Kondisi tidak dikenal')
    }
    if (qty !== undefined && !(Number.isInteger(qty) && qty >= 0 && qty <= 99)) {
      throw new AppError('INVALID', 'Jumlah tidak valid').at('text')
    }
    if (meter) checkMeterEntry(db, bundle, item, meter)
    // A deduction of 0 skips this check, so a proposal can be taken back whatever the state of the
    // row. All changes are passed on, because a condition given in the same call counts, too.
    if (deductIdr) checkDeduction(bundle, item, changes)
    // Here undefined stands for a column that was not given and null for one to be emptied. A note
    // of nothing but spaces and a deduction of 0 both become null.
    const isChanged = changeRow(db, 'kos_inspection_items', item, {
      condition,
      note: note === undefined ? undefined : note.trim().slice(0, MAX_NOTE) || null,
      qty,
      meter_value_milli: meter?.valueMilli,
      deduct_idr: deductIdr === undefined ? undefined : deductIdr || null,
    })
    const noted = meter ? noteMeterEntry(store, bundle, item, meter) : {}
    // A meter entry counts as a change even if the row kept its values, since what noteMeterEntry
    // gives has to reach changeContent.
    if (isChanged || meter) changeContent(db, bundle, noted)
    // Taking a proposal back is written to the audit as well, with a deduct of 0.
    if (deductIdr !== undefined) {
      const after = { deduct: deductIdr, code: item.code }
      writeAudit(store, 'KOS_DEDUCT_PROPOSE', 'kos_inspection_items', item.id, after)
    }
  })
}

function loadItem({ db }: StoreService, itemId: string) {
  const item = requireRow(db, 'kos_inspection_items', itemId, 'Baris cek')
  return { item, bundle: loadInspection(db, item.inspection_id) }
}

export const conditionsOf = ({ inspection }: Pick<InspectionBundle, 'inspection'>) =>
  inspection.kind === 'KELUAR'
    ? ['SAMA', 'RUSAK_BARU', 'HILANG']
    : ['BAIK', 'RUSAK_RINGAN', 'RUSAK', 'HILANG']

/** What is only missing yet can follow: the settlement charges nothing before. */
const canFollow = ['NO_PHOTO', 'NO_REASON']

function checkDeduction(
  bundle: InspectionBundle,
  item: InspectionItem,
  { condition = item.condition ?? undefined, deductIdr = 0 }: InspectionItemChanges,
) {
  if (bundle.inspection.kind !== 'KELUAR') {
    throw new AppError('INVALID', 'Potongan hanya di cek keluar')
  }
  // The row is judged as it would be after the change. If RUSAK_BARU and 50000 come in one call,
  // both are checked together before either is saved; a condition that is not given comes from the
  // stored row.
  const proposed = { ...item, condition: condition ?? null, deduct_idr: deductIdr }
  const problem = deductionProblem(deductionCheck(bundle, proposed), bundle.template.electricity)
  if (problem && !canFollow.includes(problem)) {
    throw new AppError('INVALID', deductionProblemTexts[problem]).at('deductIdr')
  }
}

/** Gives the id of the photo. */
export async function addInspectionPhoto(store: StoreService, itemId: string, picture: Uint8Array) {
  store.requirePermission('services.operate')
  const { db } = store
  return saveKosPhoto(store.phone.files, [picture], ([photo]) =>
    db.transaction(() => {
      const { bundle, item } = loadItem(store, itemId)
      checkUnlocked(bundle)
      const ids = itemPhotoIds(item)
      // Counted in the transaction that also adds the photo, from the row as it is then. With 2
      // photos a third is accepted, with 3 the next one is refused.
      if (ids.length >= MAX_ITEM_PHOTOS) {
        throw new AppError('INVALID', `Paling banyak ${MAX_ITEM_PHOTOS} foto per baris`)
      }
      // The photo record and the list of ids in the row are written in one transaction, so that
      // neither is kept without the other.
      insertKosPhoto(db, photo!, {
        owner_type: 'INSPECTION_ITEM',
        owner_id: itemId,
        kind: bundle.inspection.kind,
        cloud: isModuleOn(db, 'sync') ? 1 : 0,
      })
      const photo_ids_json = JSON.stringify([...ids, photo!.id])
      changeRow(db, 'kos_inspection_items', item, { photo_ids_json })
      changeContent(db, bundle)
      return photo!.id
    }),
  )
}

/** null: the picture was taken on another phone. */
export async function readInspectionPhoto(store: StoreService, photoId: string) {
  store.requirePermission('services.operate')
  return readKosPhoto(store, 'INSPECTION_ITEM', photoId)
}

/** Takes what nobody looked at apart for unchanged, or for good at move-in. Gives how many rows. */
export function fillUnchangedRows(store: StoreService, inspectionId: string): number {
  store.requirePermission('services.operate')
  const { db } = store
  return db.transaction(() => {
    const bundle = loadInspection(db, inspectionId)
    checkUnlocked(bundle)
    const condition = bundle.inspection.kind === 'KELUAR' ? 'SAMA' : 'BAIK'
    // A condition that someone has set is kept, and rows of a meter are left out.
    const unset = bundle.items.filter((item) => item.condition === null && !meterOfRow(item))
    for (const item of unset) changeRow(db, 'kos_inspection_items', item, { condition })
    // With nothing left to fill the content is not touched, so a second call gives 0 and changes
    // nothing.
    if (unset.length > 0) changeContent(db, bundle)
    return unset.length
  })
}
