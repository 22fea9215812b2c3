import { moduleCatalog } from '../../catalog/module-catalog'
import type { LocalDb } from '../../db/local-db'
import type { Row } from '../../db/schema/tables'
import type { StoreService } from '../../store/store-service'
import { shortDateText } from '../../values/days'
import { isProspectStatus, prospectStatusLabels } from './prospect-statuses'

/** Where people hear of the house. */
export const { prospectSources } = moduleCatalog.kos

interface ListedProspect extends Row<'kos_prospects'> {
  unit_code: string | null
  unit_deleted_at: string | null
  type_name: string | null
}

/** Newest first; without a status those who have neither moved in nor dropped out. */
export const listProspects = (db: LocalDb, status?: string) =>
  db.select<ListedProspect>(
    // A room or type that was deleted since is still what they asked for.
    `SELECT p.*, u.code AS unit_code, u.deleted_at AS unit_deleted_at,
       t.name AS type_name
     FROM kos_prospects p
     LEFT JOIN kos_units u ON u.id = p.wanted_unit_id
     LEFT JOIN kos_unit_types t ON t.id = p.wanted_type_id
     WHERE p.deleted_at IS NULL AND ${status ? 'p.status = ?' : "p.status NOT IN ('MASUK', 'BATAL')"}
     ORDER BY p.created_at DESC, p.id DESC`,
    status ? [status] : [],
  )

export interface ProspectSourceCount {
  source: string | null
  prospects: number
  movedIn: number
}

/** Of all times, the source that brought most people first. */
export const prospectSourceStats = (db: LocalDb) =>
  db.select<ProspectSourceCount>(
    `SELECT source, COUNT(*) AS prospects, SUM(status = 'MASUK') AS movedIn
     FROM kos_prospects WHERE deleted_at IS NULL GROUP BY source ORDER BY prospects DESC, source`,
  )

const sourceLabel = (source: string | null) =>
  prospectSources.find(({ code }) => code === source)?.label

/** A prospect as a row of the list. */
export interface ProspectRow {
  id: string
  name: string
  details: string
  note: string
  /** null also when that room is gone. */
  wantedUnitId: string | null
}

export interface ProspectList {
  canChange: boolean
  canMakeLease: boolean
  rows: ProspectRow[]
  sources: { key: string; label: string; details: string }[]
}

export const prospectList = (store: StoreService, status?: string): ProspectList => ({
  canChange: store.hasPermission('services.operate'),
  canMakeLease: store.hasPermission('services.manage'),
  rows: listProspects(store.db, status).map((prospect) => ({
    id: prospect.id,
    name: prospect.name,
    details: detailsOf(prospect),
    note: prospect.note ?? '',
    wantedUnitId: prospect.unit_deleted_at ? null : prospect.wanted_unit_id,
  })),
  sources: prospectSourceStats(store.db).map(({ source, prospects, movedIn }) => ({
    key: source ?? '',
    // Other devices may have stored none, or one of their own.
    label: sourceLabel(source) ?? (source || 'Tidak diketahui'),
    details: `${prospects} calon · ${movedIn} masuk`,
  })),
})

/** "Sudah survei · Spanduk · kamar A1 · Standar · masuk 5 Mar 2026" */
const detailsOf = ({ status, source, unit_code, type_name, move_in_plan }: ListedProspect) =>
  [
    isProspectStatus(status) && prospectStatusLabels[status],
    sourceLabel(source),
    unit_code && `kamar ${unit_code}`,
    type_name,
    move_in_plan && `masuk ${shortDateText(move_in_plan)}`,
  ]
    .filter(Boolean)
    .join(' · ')
