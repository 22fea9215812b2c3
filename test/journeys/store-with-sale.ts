import { loadHash } from '../../src/values/hash'
import { memoryDatabases } from '../memory-databases'
import { sell } from '../sales'
import { storeFile, testStore } from '../store'

/** Little enough to be sent and fetched in a moment. */
async function storeWithSale() {
  await loadHash()
  const files = new Map([['/dravio.db', await storeFile]])
  const store = await testStore({ databases: memoryDatabases(files) })
  sell(store, { prices: [12_000, 8000], payments: [{ method: 'TRANSFER', amount: 20_000 }] })
  store.db.close()
  return files.get('/dravio.db')!
}

/** In base64. */
export const database = Buffer.from(await storeWithSale()).toString('base64')
