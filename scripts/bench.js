import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { gzipSync } from 'node:zlib'
import { ensurePackages, findChromium, runTool } from './setup.js'

ensurePackages()
const { build, preview } = await import('vite')
const { chromium } = await import('@playwright/test')

const STARTS = 7

runTool('vite', 'build', '--logLevel', 'error')
await build({
  logLevel: 'error',
  root: 'bench',
  configFile: false,
  worker: { format: 'es' },
  build: { outDir: '../dist/bench', target: 'es2023' },
  base: './',
})
const server = await preview({ logLevel: 'error', preview: { port: 4373 } })
const address = server.resolvedUrls.local[0]

// A private window keeps its storage in memory behind another process; phones don't.
const openBrowser = () =>
  chromium.launchPersistentContext(mkdtempSync(join(tmpdir(), 'bench-')), {
    executablePath: findChromium(),
    viewport: { width: 360, height: 740 },
  })

/** Notes in the page when the first screen stands; asking from outside would come too late. */
const noteFirstScreen = () => {
  const observer = new MutationObserver(() => {
    if (!document.body?.textContent.includes('Buat toko baru')) return
    observer.disconnect()
    requestAnimationFrame(() => {
      window.firstScreenAt = performance.now()
    })
  })
  observer.observe(document, { childList: true, subtree: true })
}

/** From the address to the first screen: on a new phone, and when the app is opened again. */
async function timeStarts() {
  const browser = await openBrowser()
  const scripts = new Map()
  const start = async () => {
    const page = await browser.newPage()
    page.on('response', (response) => {
      if (response.url().endsWith('.js')) scripts.set(response.url(), response.body())
    })
    await page.addInitScript(noteFirstScreen)
    await page.goto(address, { waitUntil: 'commit' })
    const ms = await (await page.waitForFunction('window.firstScreenAt')).jsonValue()
    const bodies = await Promise.all(
      [...scripts].map(([url, body]) => (/registerSW/.test(url) ? '' : body)),
    )
    await page.close()
    return { ms, bytes: bodies.filter((body) => !isSqlite(body)).reduce(compressedSize, 0) }
  }
  const first = await start()
  const again = await start()
  await browser.close()
  return { first: first.ms, again: again.ms, bytes: first.bytes }
}

const isSqlite = (body) => body.includes('sqlite3_open_v2')
const compressedSize = (sum, body) => sum + gzipSync(body).length
const median = (values) => values.sort((a, b) => a - b)[Math.floor(values.length / 2)]
const starts = []
for (let i = 0; i < STARTS; i++) starts.push(await timeStarts())

const browser = await openBrowser()
const page = await browser.newPage()
page.on('pageerror', (error) => console.error(error))
await page.goto(`${address}bench/index.html`)
await page.waitForFunction('window.measure')
const measured = await page.evaluate('window.measure()')
await browser.close()
await server.close()

const line = (name, value) => console.log(`  ${name.padEnd(42)}${value}`)
const ms = (name, value) => line(name, `${value.toFixed(value < 10 ? 3 : 0)} ms`)
console.log('\nMedians:')
ms('cold start to the first screen', median(starts.map(({ again }) => again)))
ms('the same on a new phone', median(starts.map(({ first }) => first)))
for (const [name, value] of Object.entries(measured)) ms(name, value)
line('scripts of the first load, compressed', `${Math.round(starts[0].bytes / 1024)} KB`)
