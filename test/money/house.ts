import { newRow } from '../../src/db/ids'
import { insertRow } from '../../src/db/rows'
import { addFacilitiesFromTemplates } from '../../src/kos/facilities/add-facilities'
import type { Phone } from '../../src/platform/phone'
import { ensureServiceVariantBySku } from '../../src/pos/checkout/service-variants'
import { resolveCurrentLocationId } from '../../src/store/locations'
import { changeSetting } from '../../src/store/settings'
import type { StoreService } from '../../src/store/store-service'
import { memoryDatabases } from '../memory-databases'
import { addService } from '../sales'
import { addStaff, createStoreFile, type TestApp, testStore } from '../store'
import { type Random, randomFrom } from './random'

/** Rupiah by the name of the place where they lie: "drawer …", "account …", "credit …", "debt". */
export type Pots = Record<string, number>

export interface House extends TestApp {
  random: Random
  people: string[]
  /** What is sold at an agreed price. */
  rentId: string
  /** Services at a listed price, which a sale rounds. */
  services: { id: string; price: number }[]
  /** The gas of the house. */
  facilityId: string
  /** The account that takes and pays the money of a method, for those that have one. */
  accounts: Record<string, string>
  /** What the rows come to at this moment. */
  pots: Pots
}

export const ROUNDING_UNIT = 100
export const GUEST_NIGHT_IDR = 33_333

/** A house with an owner, staff and tenants, in which nobody has paid anything yet. */
export async function emptyHouse(seed: number, phone: Partial<Phone> = {}): Promise<House> {
  const files = new Map([['/dravio.db', await createStoreFile()]])
  const test = await testStore({ databases: memoryDatabases(files), ...phone })
  const { db, ownerId } = test
  const account = (type: string) =>
    db.selectOne<{ id: string }>('SELECT id FROM cash_accounts WHERE type = ?', [type])!.id
  const bank = account('BANK')
  const wallet = newRow()
  insertRow(db, 'cash_accounts', { ...wallet, name: 'Dompet digital', type: 'BANK' })
  changeSetting(db, 'finance.paymentAccounts', { QRIS_STATIC: wallet.id })
  changeSetting(db, 'kos', { rules: { overnightPriceIdr: GUEST_NIGHT_IDR } })
  changeSetting(db, 'kos_comfort', { codAdvance: true })
  db.execute('UPDATE business_profile SET rounding_unit = ?', [ROUNDING_UNIT])
  for (let index = 0; index < 12; index++) {
    insertRow(db, 'customers', {
      ...newRow(),
      name: `Penghuni ${index + 1}`,
      phone: `0812000000${index + 10}`,
    })
  }
  return {
    ...test,
    random: randomFrom(seed),
    people: [ownerId, addStaff(test, 'MANAGER'), addStaff(test, 'CASHIER')],
    rentId: ensureServiceVariantBySku(test, 'SEWA', 'Sewa kamar'),
    services: [12_345, 50_000, 99_950].map((price) => ({
      id: addService(test, `Layanan ${price}`, price),
      price,
    })),
    facilityId: addFacilitiesFromTemplates(
      test.app.store(),
      ['GAS'],
      resolveCurrentLocationId(db),
    )[0]!,
    accounts: {
      CASH: account('CASH_DRAWER'),
      TRANSFER: bank,
      CARD: bank,
      EWALLET: bank,
      QRIS_STATIC: wallet.id,
    },
    pots: {},
  }
}

/** What an operation is about to do, and what has to come of it. */
export interface Plan {
  /** Makes the same request each time it is called: it may fail halfway and be tried again. */
  run: (store: StoreService) => unknown
  /** What it adds to the pots; "drawer" is that of the signed-in person. Left out: nothing. */
  moves?: Pots
  /** The code of the error with which it has to be refused instead. */
  refused?: string | undefined
  /** The request once more, at any later time: it gives the same and writes nothing. */
  again?: (store: StoreService) => unknown
}

export interface Operation {
  name: string
  /** How often it comes up beside the others; 10 when left out. */
  weight?: number
  /** It takes money that a drawer knows only by its time: nothing else happens in that moment. */
  hasOwnMoment?: boolean
  /** undefined: there is nothing to do it with yet. */
  plan: (house: House) => Plan | undefined
}

export const heldIn = ({ pots }: House, pot: string) => pots[pot] ?? 0

export const personOf = ({ app }: House) => app.store().session.userId

/** The shift whose drawer takes a person's cash. */
export const openShiftIdOf = ({ db }: House, userId: string) =>
  db.selectOne<{ id: string }>(
    `SELECT id FROM shifts WHERE user_id = ? AND status = 'OPEN'
       AND coalesce(note, '') NOT LIKE 'Laci harian otomatis%' ORDER BY opened_at, id LIMIT 1`,
    [userId],
  )?.id

/** A row that was written at some time, each as likely as the others. */
export function anyRow<R>({ db, random }: House, table: string): R | undefined {
  const last = db.selectOne<{ id: number | null }>(`SELECT max(rowid) AS id FROM ${table}`)?.id
  return last
    ? db.selectOne<R>(`SELECT * FROM ${table} WHERE rowid = ?`, [random.from(1, last)])
    : undefined
}

export const anyCustomerId = (house: House) => anyRow<{ id: string }>(house, 'customers')!.id
