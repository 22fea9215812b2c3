/*
 * Plans two kinds of spreadsheet import, rooms with their tenants and customers with opening
 * balances, and works out beforehand how credit and debt should change. Both draw customers
 * through onlyOneOfNumber, since the rows name a person by name and phone and carry no id. The
 * room import adds its deposits on top, while the balance import moves the pots by the difference
 * from what an earlier file recorded.
 */
import { phoneKey } from '../../src/backoffice/customers/phone-key'
import { applyImport } from '../../src/backoffice/import/import-planner'
import { findRow } from '../../src/db/rows'
import type { Row } from '../../src/db/schema/tables'
import { applyKosImport } from '../../src/kos/import/apply-import'
import { businessToday } from '../../src/store/business-zone'
import { addDays } from '../../src/values/days'
import { csvSheet, importText } from '../import-sheet'
import { creditOf, headOf } from './credit'
import { anyCustomerId, type House, type Operation, type Plan } from './house'
import { forbidden } from './leases'
import { add } from './recount'

/** Tenants who were parted again share their number, and a spreadsheet can't tell them apart. */
function onlyOneOfNumber(house: House) {
  // Starts from the head of merged customers, because that id also names the credit pot.
  const id = headOf(house, anyCustomerId(house))
  const { name, phone } = findRow(house.db, 'customers', id)!
  const live = house.db.select<{ phone: string }>(
    `SELECT phone FROM customers WHERE merged_into IS NULL AND deleted_at IS NULL
       AND phone IS NOT NULL`,
  )
  const number = phone && phoneKey(phone)
  // Numbers are compared by their key, so different spellings count as one. The customer is among
  // the live rows too, which is why being alone means one match and not zero.
  const isAlone = live.filter((other) => phoneKey(other.phone) === number).length === 1
  return phone && isAlone ? { id, name, phone } : undefined
}

const imported: Operation = {
  name: 'rooms and tenants from a spreadsheet',
  weight: 5,
  plan(house) {
    const { db, random } = house
    const moves: NonNullable<Plan['moves']> = {}
    // A draw without a usable customer becomes an empty array, which flat() drops. The same tenant
    // may be drawn twice; deposits of 500,000 and 200,000 then add up to 700,000 in one pot.
    const tenants = Array.from({ length: random.from(1, 3) }, () => onlyOneOfNumber(house) ?? [])
    const rooms = tenants.flat().map(({ id, name, phone }) => {
      const deposit = random.oneOf([0, 500_000, random.from(1, 2_000_000)])
      add(moves, `credit ${id}`, deposit)
      // The opening arrears in tunggakan_awal have no entry in moves: the import must not let them
      // show up in the debt pot.
      return {
        kamar: `I${random.below(1e9)}`,
        jenis_kamar: 'Impor',
        harga_bulanan: 1_000_000,
        nama_penghuni: name,
        hp: phone,
        deposit,
        tanggal_masuk: addDays(businessToday(db), -random.below(400)),
        tunggakan_awal: random.oneOf([0, random.from(1, 900_000)]),
      }
    })
    if (rooms.length === 0) return undefined
    return {
      run: (store) => applyKosImport(store, importText(...rooms)),
      // Deposits were paid before the app was in use: nothing comes into a drawer or an account.
      moves,
      refused: forbidden(house, 'settings.manage', 'customers.manage', 'services.manage'),
    }
  },
}

/** What customers had and owed in the old books; the same file may come again with other amounts. */
const openingBalances: Operation = {
  name: 'customers with their balances from a spreadsheet',
  weight: 5,
  plan(house) {
    const { db, random } = house
    const customer = onlyOneOfNumber(house)
    if (!customer) return undefined
    const { id, name, phone } = customer
    const ofCustomer =
      'customer_id IN (SELECT id FROM customers WHERE coalesce(merged_into, id) = ?)'
    // The condition on the customer is appended, so the statement passed in has to end where one
    // can follow. A sum over no rows is null, hence the fallback to 0 below.
    const stored = (sql: string) => db.selectOne<{ sum: number }>(`${sql} ${ofCustomer}`, [id])?.sum
    const credit = random.oneOf([0, 50_000, random.from(1, 900_000)])
    const debt = random.oneOf([0, random.from(1, 900_000)])
    const creditBefore =
      stored(
        "SELECT sum(amount) AS sum FROM customer_credits WHERE ref_type = 'import_opening' AND",
      ) ?? 0
    // Merged customers may have brought a debt each: the file is about the newest.
    const known = db.selectOne<Row<'receivables'>>(
      `SELECT * FROM receivables WHERE sale_id IS NULL AND status <> 'CANCELLED' AND ${ofCustomer}
         ORDER BY at DESC, id DESC LIMIT 1`,
      [id],
    )
    const debtBefore = known?.amount ?? 0
    // Once something was paid on the old debt its amount is fixed; a file that repeats the same
    // amount still passes.
    const wasPaid = known !== undefined && known.paid_amount > 0 && debt !== debtBefore
    // The file states a total, not an addition: 50,000 after an earlier 200,000 takes 150,000
    // away.
    const added = credit - creditBefore
    const sheet = csvSheet([
      ['nama', 'telepon', 'saldo_deposit', 'saldo_piutang'],
      [name, phone, credit, debt],
    ])
    const moves: NonNullable<Plan['moves']> = {}
    add(moves, `credit ${id}`, added)
    add(moves, 'debt', debt - debtBefore)
    // Lowering is refused when the credit was spent meanwhile: with 100,000 left, taking away
    // 150,000 would end at −50,000. A file that leaves the credit as it was or raises it skips
    // this check.
    return {
      run: (store) => applyImport(store, 'customers', sheet),
      moves,
      refused:
        forbidden(house, 'settings.manage', 'customers.manage', 'customers.contact') ??
        (wasPaid || (added < 0 && creditOf(house, id) + added < 0) ? 'VALIDATION' : undefined),
    }
  },
}

export const importOperations = [imported, openingBalances]
