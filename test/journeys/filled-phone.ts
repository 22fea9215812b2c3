/*
 * Journeys begin with data by having a prepared database written into the browser's private
 * storage. The named functions read such a file as base64 from the folder in JOURNEY_DATABASES,
 * and the filling hands it to a worker that imports it under the app's origin.
 */
import { readFile } from 'node:fs/promises'
import type { Page } from '@playwright/test'
import type { DatabaseName } from './databases'

const SQLITE = 'node_modules/@sqlite.org/sqlite-wasm/dist'

/**
 * Pausing the pool releases its exclusive file handles before the answer is sent. While they are
 * held, no other pool could open the same files.
 */
const worker = `
  import init from '/sqlite/index.mjs'
  onmessage = async ({ data }) => {
    const sqlite = await init()
    const pool = await sqlite.installOpfsSAHPoolVfs({})
    await pool.importDb('/dravio.db', Uint8Array.from(atob(data), (sign) => sign.charCodeAt(0)))
    pool.pauseVfs()
    postMessage('done')
  }
`

/** Puts a database on the phone before the app is opened there for the first time. */
export async function fillPhone(page: Page, database: string) {
  // Storage belongs to an origin, so an empty page there is enough to reach it without starting
  // the app.
  await page.route('/filling', (route) => route.fulfill({ contentType: 'text/html', body: '' }))
  // Only the worker script is made here; the library's own files come from its package.
  // WebAssembly needs its proper content type to be compiled while it streams in.
  await page.route('/sqlite/*', async (route) => {
    const name = new URL(route.request().url()).pathname.split('/').pop()!
    if (name === 'fill.js') return route.fulfill({ contentType: 'text/javascript', body: worker })
    const contentType = name.endsWith('.wasm') ? 'application/wasm' : 'text/javascript'
    return route.fulfill({ contentType, body: await readFile(`${SQLITE}/${name}`) })
  })
  await page.goto('/filling')
  await page.evaluate(
    (content) =>
      new Promise((resolve, reject) => {
        // It has to be a module, as the script begins with an import.
        const filler = new Worker('/sqlite/fill.js', { type: 'module' })
        filler.onmessage = resolve
        filler.onerror = ({ message }) => reject(new Error(message))
        filler.postMessage(content)
      }),
    database,
  )
}

/** In base64. */
const databaseOf = (name: DatabaseName) =>
  readFile(`${process.env.JOURNEY_DATABASES}/${name}`, 'base64')

export const damagedHouse = () => databaseOf('damagedHouse')
export const houseWithBills = () => databaseOf('houseWithBills')
export const storeWithSale = () => databaseOf('storeWithSale')
export const storeWithSales = () => databaseOf('storeWithSales')
export const houseWithGuard = () => databaseOf('houseWithGuard')
export const houseWithParcels = () => databaseOf('houseWithParcels')
export const houseWithVehicles = () => databaseOf('houseWithVehicles')
export const houseOfTwoBuildings = () => databaseOf('houseOfTwoBuildings')
export const sampleHouseWithStaff = () => databaseOf('sampleHouseWithStaff')
export const storeToPublish = () => databaseOf('storeToPublish')
export const guardPostPhone = () => databaseOf('guardPostPhone')
