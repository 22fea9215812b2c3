import { readFile } from 'node:fs/promises'
import type { Page } from '@playwright/test'
import { runnerImport } from 'vite'

const SQLITE = 'node_modules/@sqlite.org/sqlite-wasm/dist'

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
  await page.route('/filling', (route) => route.fulfill({ contentType: 'text/html', body: '' }))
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
        const filler = new Worker('/sqlite/fill.js', { type: 'module' })
        filler.onmessage = resolve
        filler.onerror = ({ message }) => reject(new Error(message))
        filler.postMessage(content)
      }),
    database,
  )
}

/** Made by the app's own core, which the runner of journeys can't load by itself. */
async function madeBy(file: string) {
  const { module } = await runnerImport<{ database: string }>(`./test/journeys/${file}`, {
    configFile: false,
    logLevel: 'error',
  })
  return module.database
}

export const houseWithBills = () => madeBy('store-with-bills.ts')
export const storeWithSale = () => madeBy('store-with-sale.ts')
export const storeWithSales = () => madeBy('store-with-sales.ts')
export const houseWithGuard = () => madeBy('store-with-guard.ts')
export const houseWithParcels = () => madeBy('store-with-parcels.ts')
export const houseWithVehicles = () => madeBy('store-with-vehicles.ts')
export const houseOfTwoBuildings = () => madeBy('store-with-two-buildings.ts')
export const sampleHouseWithStaff = () => madeBy('sample-house-with-staff.ts')
export const storeToPublish = () => madeBy('store-to-publish.ts')
export const guardPostPhone = () => madeBy('guard-post-phone.ts')
