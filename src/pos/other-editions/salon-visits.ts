/*
 * Undoes what a paid salon visit had set off when its sale is cancelled. Materials go back into
 * stock, tips are voided and paid out of the cash and account where they were booked, and the
 * appointment is opened again. Stock and money are put right by counter-entries with the time of
 * the cancellation, while the first entries stay as they are.
 */
import { insertAccountTransaction } from '../../backoffice/accounts/account-transactions'
import { postStockMovement } from '../../backoffice/stock/stock-movements'
import type { Row } from '../../db/schema/tables'
import { writeAudit } from '../../store/audit'
import type { StoreService } from '../../store/store-service'
import { addCashMovement } from '../cash/open-shifts'
import { isPresent, updateOther } from '../effects/other-tables'
import type { SaleEffectHandler, VoidedSale } from '../effects/sale-effects'

interface Tip {
  id: string
  amount: number
  method: string
  version: number
}

/** A visit that was paid: its materials, its tips and its appointment. */
export const salonVisits: SaleEffectHandler = {
  voidSale(store, voided) {
    reverseMaterialUsage(store, voided)
    // The table of tips may not exist in this database, and querying it would then fail.
    if (isPresent(store.db, 'sale_tips')) voidTips(store, voided)
    reopenAppointment(store, voided)
  },
}

/**
 * Usage is booked per sold item, so it is found by the ids of the items and not by that of the
 * sale.
 */
function reverseMaterialUsage({ db, session }: StoreService, { sale, items, at }: VoidedSale) {
  const used = db.select<Row<'stock_movements'>>(
    `SELECT * FROM stock_movements WHERE ref_type = 'sale_usage'
       AND ref_id IN (SELECT value FROM json_each(?)) ORDER BY id`,
    [JSON.stringify(items.map(({ id }) => id))],
  )
  for (const movement of used) {
    // The same quantity with its sign turned, at the same location: a usage of -250 comes back as
    // 250. The separate refType keeps this entry out of the query above.
    postStockMovement(db, {
      variantId: movement.variant_id,
      locationId: movement.location_id,
      type: 'USAGE',
      qtyMilli: -movement.qty_milli,
      ...(movement.unit_cost !== null && { unitCost: movement.unit_cost }),
      refType: 'sale_usage_void',
      refId: movement.ref_id ?? '',
      reason: `Batal pemakaian bahan ${sale.number}`,
      userId: session.userId,
      at,
    })
  }
}

function voidTips(store: StoreService, { sale, at }: VoidedSale) {
  const { db, session } = store
  const note = `Void tip · ${sale.number}`
  const tips = db.select<Tip>(
    'SELECT * FROM sale_tips WHERE sale_id = ? AND voided_at IS NULL ORDER BY id',
    [sale.id],
  )
  for (const { id, amount, method, version } of tips) {
    updateOther(db, 'sale_tips', id, { voided_at: at, updated_at: at, version: version + 1 })
    // Only a cash tip lay in the drawer, and without a shift there is no drawer to take it from.
    if (method === 'CASH' && sale.shift_id) {
      addCashMovement(store, { shiftId: sale.shift_id, type: 'OUT', amount, at, reason: note })
    }
    const booked = db.selectOne<Row<'account_transactions'>>(
      "SELECT * FROM account_transactions WHERE ref_type = 'sale_tip' AND ref_id = ?",
      [id],
    )
    // A tip that was never booked to an account needs no counter-entry there.
    if (!booked) continue
    insertAccountTransaction(db, {
      accountId: booked.account_id,
      amount,
      at,
      direction: 'OUT',
      category: 'OTHER_OUT',
      note,
      refType: 'sale_tip_void',
      refId: id,
      userId: session.userId,
    })
  }
}

/** Who never came or cancelled stays so. */
const endedWithoutVisit = ['NO_SHOW', 'CANCELLED']

function reopenAppointment(store: StoreService, { sale, at }: VoidedSale) {
  const appointment = store.db.selectOne<{ id: string; status: string }>(
    'SELECT id, status FROM appointments WHERE sale_id = ? ORDER BY id LIMIT 1',
    [sale.id],
  )
  if (!appointment) return
  const { id, status: before } = appointment
  const stays = endedWithoutVisit.includes(before)
  const status = stays ? before : 'IN_SERVICE'
  const changes = { status, sale_id: null, updated_at: at }
  // The link to the sale is cut either way, but done_at is cleared only when the visit goes back
  // to IN_SERVICE.
  updateOther(store.db, 'appointments', id, stays ? changes : { ...changes, done_at: null })
  writeAudit(
    store,
    'UPDATE',
    'appointments',
    id,
    { status, saleId: null },
    {
      before: { status: before, saleId: sale.id },
      note: `Transaksi ${sale.number} di-void`,
    },
  )
}
