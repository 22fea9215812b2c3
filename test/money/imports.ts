import { findRow } from '../../src/db/rows'
import { applyKosImport } from '../../src/kos/import/apply-import'
import { businessToday } from '../../src/store/business-zone'
import { addDays } from '../../src/values/days'
import { importText } from '../import-sheet'
import { headOf } from './credit'
import { anyCustomerId, type Operation, type Plan } from './house'
import { forbidden } from './leases'
import { add } from './recount'

const imported: Operation = {
  name: 'rooms and tenants from a spreadsheet',
  weight: 5,
  plan(house) {
    const { db, random } = house
    const moves: NonNullable<Plan['moves']> = {}
    const rooms = Array.from({ length: random.from(1, 3) }, () => {
      const customerId = headOf(house, anyCustomerId(house))
      const { name, phone } = findRow(db, 'customers', customerId)!
      const deposit = random.oneOf([0, 500_000, random.from(1, 2_000_000)])
      add(moves, `credit ${customerId}`, deposit)
      return {
        ...{ kamar: `I${random.below(1e9)}`, jenis_kamar: 'Impor', harga_bulanan: 1_000_000 },
        ...{ nama_penghuni: name, hp: phone!, deposit },
        tanggal_masuk: addDays(businessToday(db), -random.below(400)),
        tunggakan_awal: random.oneOf([0, random.from(1, 900_000)]),
      }
    })
    return {
      run: (store) => applyKosImport(store, importText(...rooms)),
      // Deposits were paid before the app was in use: nothing comes into a drawer or an account.
      moves,
      refused: forbidden(house, 'settings.manage', 'customers.manage', 'services.manage'),
    }
  },
}

export const importOperations = [imported]
