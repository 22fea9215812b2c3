/*
 * Finds the catalog label for a line on a rent bill, where rent is named by the kind of room.
 */
import { moduleCatalog } from '../../../catalog/module-catalog'
import type { LocalDb } from '../../../db/local-db'
import type { Row } from '../../../db/schema/tables'

const saleLines: Record<string, string | undefined> = moduleCatalog.kos.saleLines

export function kosSaleLineLabel(
  db: LocalDb,
  { ref_id }: Pick<Row<'bill_schedules'>, 'ref_id'>,
  kind: string,
) {
  // Without a matching lease or unit, rent falls back to RENT_KOS.
  if (kind !== 'RENT') return saleLines[kind]
  const unit = db.selectOne<{ rent_kind: string | null }>(
    `SELECT u.rent_kind FROM kos_leases l JOIN kos_units u ON u.id = l.unit_id WHERE l.id = ?`,
    [ref_id],
  )
  return saleLines[unit?.rent_kind === 'UNIT_UTUH' ? 'RENT_UNIT' : 'RENT_KOS']
}
