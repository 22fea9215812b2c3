import { newRow } from '../../db/ids'
import { changeRow, insertRow, requireRow } from '../../db/rows'
import type { Row } from '../../db/schema/tables'
import type { StoreService } from '../../store/store-service'
import { syncDeviceCode } from '../../store/sync-settings'
import { AppError } from '../../values/app-error'
import { recordKosCost } from '../costs/kos-costs'
import { facilityStatusLabel, type Stock, stockOf } from './facility-records'

const eventLabels: Readonly<Record<string, string>> = {
  SWAP: 'Ganti tabung',
  BUY: 'Beli',
  EMPTY: 'Habis',
  BROKEN: 'Rusak',
  FIXED: 'Normal lagi',
}

/** Of what happened to a facility, or of how a check found it. */
export const facilityEventLabel = (code: string | null, kind?: string) =>
  code === 'SWAP' && kind === 'GALON'
    ? 'Ganti galon'
    : (eventLabels[code ?? ''] ?? facilityStatusLabel(code))

export interface FacilityEvent {
  event: string
  /** Only for what was bought. */
  quantity?: number
  /** Of all of it; 0 costs the house nothing. */
  priceIdr?: number
}

type FacilityState = Pick<Row<'kos_facilities'>, 'kind' | 'status' | 'stock_json'>

/** What the facility is like afterwards. */
export function applyFacilityEvent(
  facility: FacilityState,
  { event, quantity = 1 }: FacilityEvent,
): { status: string; stock: Stock | undefined } {
  const { status } = facility
  const stock = stockOf(facility)
  const withSpare = (change: number) => stock && { ...stock, spare: stock.spare + change }
  switch (event) {
    case 'SWAP':
      if (!stock || stock.spare < 1) throw new AppError('INVALID', 'Cadangan habis. Beli dulu.')
      return { status: 'NORMAL', stock: withSpare(-1) }
    case 'BUY':
      if (!(Number.isSafeInteger(quantity) && quantity >= 1)) {
        throw new AppError('INVALID', 'Isi jumlah yang dibeli')
      }
      return { status, stock: withSpare(quantity) }
    case 'EMPTY':
      return { status: 'HABIS', stock }
    case 'BROKEN':
      return { status: 'RUSAK', stock }
    case 'FIXED':
      return { status: 'NORMAL', stock }
    default:
      throw new AppError('INVALID', 'Tindakan tidak dikenal')
  }
}

/** Gives what the user should know: BUY_SPARE when nothing is left to swap in. */
export function recordFacilityEvent(
  store: StoreService,
  facilityId: string,
  happened: FacilityEvent,
): 'BUY_SPARE'[] {
  store.requirePermission('services.operate')
  const { db, session } = store
  return db.transaction(() => {
    const facility = requireRow(db, 'kos_facilities', facilityId, 'Fasilitas')
    const { status, stock } = applyFacilityEvent(facility, happened)
    const stock_json = stock && JSON.stringify(stock)
    const expenseId = happened.event === 'BUY' ? payPurchase(store, facility, happened) : undefined
    changeRow(db, 'kos_facilities', facility, { status, stock_json })
    const row = newRow()
    insertRow(db, 'kos_facility_checks', {
      ...row,
      at: row.created_at,
      facility_id: facility.id,
      status: happened.event,
      stock_json,
      expense_id: expenseId,
      user_id: session.userId,
      device_code: syncDeviceCode(db),
    })
    return stock?.spare === 0 ? ['BUY_SPARE'] : []
  })
}

/** The rooms that share the gas find it on their bills once the month is over. */
function payPurchase(
  store: StoreService,
  { id, kind, name, location_id }: Row<'kos_facilities'>,
  { quantity = 1, priceIdr = 0 }: FacilityEvent,
) {
  if (!(priceIdr >= 0)) throw new AppError('INVALID', 'Isi harga').at('priceIdr')
  if (priceIdr === 0) return undefined
  const expense = {
    amount: priceIdr,
    category: kind === 'GAS' ? 'Gas' : 'Fasilitas',
    note: `${name}: beli ${quantity}`,
  }
  return recordKosCost(store, expense, { location_id, facility_id: id }).id
}
