import { nextEntryAt } from '../../db/entry-time'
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

/** A check says itself how it found the facility; what was bought changes nothing about that. */
export const facilityStatusAfter = (code: string) => statusAfter[code] ?? code

const statusAfter: Readonly<Record<string, string>> = {
  SWAP: 'NORMAL',
  EMPTY: 'HABIS',
  BROKEN: 'RUSAK',
  FIXED: 'NORMAL',
}

/** What may have brought a facility there. */
export const codesOfStatus = (status: string) => [
  status,
  ...Object.keys(statusAfter).filter((code) => statusAfter[code] === status),
]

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
      return { status: facilityStatusAfter(event), stock: withSpare(-1) }
    case 'BUY':
      if (!(Number.isSafeInteger(quantity) && quantity >= 1)) {
        throw new AppError('INVALID', 'Isi jumlah yang dibeli')
      }
      return { status, stock: withSpare(quantity) }
    case 'EMPTY':
    case 'BROKEN':
    case 'FIXED':
      return { status: facilityStatusAfter(event), stock }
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
    // With what others bought, how much there was then says little.
    const bought = happened.event === 'BUY' && { bought: happened.quantity ?? 1 }
    insertRow(db, 'kos_facility_checks', {
      ...newRow(),
      at: nextEntryAt(db, 'kos_facility_checks', facility.id),
      facility_id: facility.id,
      status: happened.event,
      stock_json: stock && JSON.stringify({ ...stock, ...bought }),
      expense_id: expenseId,
      user_id: session.userId,
      device_code: syncDeviceCode(db),
    })
    changeRow(db, 'kos_facilities', facility, { status, stock_json })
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
