import type { LocalDb } from '../../db/local-db'
import { changeRow, findRow, requireRow } from '../../db/rows'
import type { Row } from '../../db/schema/tables'
import { sharedIds } from '../../db/shared-ids'
import { AppError } from '../../values/app-error'
import type { Day } from '../../values/days'
import { isObject, isText, type JsonObject, readJsonList, readJsonObject } from '../../values/json'
import { leasesOfTenancy } from '../tenancies/same-tenancy'

/** At move-in, at move-out, or in between. */
export type InspectionKind = 'MASUK' | 'KELUAR' | 'RUTIN'

export type Inspection = Row<'kos_inspections'>
export type InspectionItem = Row<'kos_inspection_items'>

export interface InspectionBundle {
  inspection: Inspection
  template: InspectionTemplate
  items: InspectionItem[]
  /** What was found at move-in, by the code of the row; only for a check at move-out. */
  moveInItems: ReadonlyMap<string, InspectionItem>
}

export function loadInspection(db: LocalDb, id: string): InspectionBundle {
  const inspection = requireRow(db, 'kos_inspections', id, 'Cek kondisi')
  const template = readTemplate(inspection)
  return {
    inspection,
    template,
    items: inOrder(itemsOf(db, id), template.rows),
    moveInItems: new Map(moveInItems(db, inspection).map((item) => [item.code, item])),
  }
}

function moveInItems(db: LocalDb, { kind, lease_id, unit_id }: Inspection): InspectionItem[] {
  const moveIn = kind === 'KELUAR' && moveInCheckOf(db, { id: lease_id, unit_id })
  return moveIn ? itemsOf(db, moveIn.id) : []
}

/**
 * How the room was when the tenant came: there is one check of it, under whichever of their leases. One
 * that was begun anew after a renewal tells nothing. undefined: there is none.
 */
export function moveInCheckOf(
  db: LocalDb,
  { id, unit_id }: { id: string | null; unit_id: string | null },
): Inspection | undefined {
  const checks = leasesOfTenancy(db, id)
    .filter((lease) => lease.unit_id === unit_id)
    .flatMap(
      (lease) => findRow(db, 'kos_inspections', sharedIds.inspection(lease.id, 'MASUK')) ?? [],
    )
    .filter((check) => !check.deleted_at)
  return checks.find(({ status }) => status !== 'DRAFT') ?? checks[0]
}

/** undefined: there is none. */
export function loadInspectionOfLease(
  db: LocalDb,
  leaseId: string,
  kind: Exclude<InspectionKind, 'RUTIN'>,
): InspectionBundle | undefined {
  const row = findRow(db, 'kos_inspections', sharedIds.inspection(leaseId, kind))
  return row && !row.deleted_at ? loadInspection(db, row.id) : undefined
}

const itemsOf = (db: LocalDb, inspectionId: string) =>
  db.select<InspectionItem>(
    'SELECT * FROM kos_inspection_items WHERE inspection_id = ? AND deleted_at IS NULL ORDER BY code',
    [inspectionId],
  )

/** As planned, so that every phone reads out the same text. */
function inOrder(items: InspectionItem[], codes: readonly string[]) {
  const place = new Map(codes.map((code, index) => [code, index]))
  const placeOf = ({ code }: InspectionItem) => place.get(code) ?? codes.length
  return items.sort((a, b) => placeOf(a) - placeOf(b))
}

/** When a meter was read, and why it shows less than the time before. */
export interface MeterExplanation {
  readOn?: Day | undefined
  rollover?: boolean | undefined
  replacement?: { closingMilli: number; openingMilli: number } | undefined
}

export type InspectionTemplate = ReturnType<typeof readTemplate>

/** What a check notes about itself as a whole. */
function readTemplate({ template_json }: Inspection) {
  const stored = storedTemplate(template_json)
  const { rows, electricity, readings, meters, sentAt, remarks } = stored
  return {
    /** The codes of the rows in their order. */
    rows: Array.isArray(rows) ? rows.filter(isText) : [],
    electricity: isText(electricity) ? electricity : 'TERMASUK',
    /** The readings that came of the meter rows, by the code of the row. */
    readings: isObject(readings) ? readings : {},
    meters: (isObject(meters) ? meters : {}) as Record<string, MeterExplanation | undefined>,
    /** When the tenant got it to read; null: not, or not as it is now. */
    sentAt: isText(sentAt) ? sentAt : null,
    remarks: Array.isArray(remarks) ? remarks.filter(isObject) : [],
    /** The settlement at move-out is finished. */
    isLocked: stored.locked === true,
  }
}

const storedTemplate = (json: string | null) =>
  readJsonObject(json, 'kos_inspections.template_json')

/** The column with some of its keys changed, or taken away with `undefined`. */
export const changedTemplate = ({ template_json }: Inspection, changes: JsonObject) =>
  JSON.stringify({ ...storedTemplate(template_json), ...changes })

/**
 * Belongs to every change of a row: what the tenant got to read holds no longer once the check says
 * something else.
 */
export function changeContent(
  db: LocalDb,
  { inspection }: InspectionBundle,
  changes: JsonObject = {},
) {
  const stored = storedTemplate(inspection.template_json)
  const isSent = 'linkHash' in stored || 'sentAt' in stored
  if (!isSent && Object.keys(changes).length === 0) return
  const unsent = { linkHash: undefined, sentAt: undefined }
  const template_json = changedTemplate(inspection, { ...changes, ...unsent })
  changeRow(db, 'kos_inspections', inspection, { template_json })
}

export const isDone = ({ inspection }: InspectionBundle) => inspection.status !== 'DRAFT'

export const isLocked = ({ inspection, template }: InspectionBundle) =>
  inspection.status === 'DISETUJUI' || template.isLocked

export function checkUnlocked(bundle: InspectionBundle, refusal = 'Cek ini sudah dikunci') {
  if (isLocked(bundle)) throw new AppError('INVALID', refusal)
}

export const itemPhotoIds = ({ photo_ids_json }: Pick<InspectionItem, 'photo_ids_json'>) =>
  readJsonList(photo_ids_json, 'kos_inspection_items.photo_ids_json').filter(isText)
