import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { gzipSync } from 'node:zlib'
import { ensurePackages, findChromium } from './setup.js'

ensurePackages()
const { build, preview, runnerImport } = await import('vite')
const { VitePWA } = await import('vite-plugin-pwa')
const { chromium } = await import('@playwright/test')

const MOST_FIRST_LOAD_KB = 250
const MOST_TIMES_BARE = 1.5
/** Half as much again as it is meant to take: machines differ. */
const MOST_HOME_MS = 75
const STARTS = 10
const FAR_AWAY_MS = 150
/** Cheap phones are this many times slower than the machine that measures. */
const SLOWED = [4, 6]

const bench = {
  logLevel: 'error',
  root: 'bench',
  configFile: false,
  build: {
    outDir: '../.cache/bench',
    target: 'es2023',
    emptyOutDir: true,
    rolldownOptions: { input: ['bench/bare.html', 'bench/houses.html'] },
  },
}

await Promise.all([
  build({ logLevel: 'error' }),
  build({
    ...bench,
    worker: { format: 'es' },
    plugins: [
      VitePWA({
        injectRegister: null,
        manifest: false,
        workbox: { globPatterns: ['**/*.{js,html,wasm}'], navigateFallback: null },
      }),
    ],
  }),
])
/** How long each file of the app is on its way. */
let awayMs = 0
const appServer = await preview({
  logLevel: 'error',
  preview: { port: 4373 },
  plugins: [
    {
      name: 'far-away',
      configurePreviewServer: ({ middlewares }) =>
        void middlewares.use((_request, _response, next) => setTimeout(next, awayMs)),
    },
  ],
})
const benchServer = await preview({ ...bench, preview: { port: 4374 } })
const app = appServer.resolvedUrls.local[0]
const bare = `${benchServer.resolvedUrls.local[0]}bare.html`

/** A phone of its own. A private window would keep its storage in memory, which phones don't. */
async function withPhone(use) {
  const folder = mkdtempSync(join(tmpdir(), 'bench-'))
  const browser = await chromium.launchPersistentContext(folder, {
    executablePath: findChromium(),
    viewport: { width: 360, height: 740 },
    baseURL: app,
  })
  try {
    return await use(browser)
  } finally {
    await browser.close()
    rmSync(folder, { recursive: true, force: true })
  }
}

/** Notes in the page when its first screen stands; asking from outside would come too late. */
const noteFirstScreen = (text) => {
  const observer = new MutationObserver(() => {
    if (!document.body?.textContent.includes(text)) return
    observer.disconnect()
    requestAnimationFrame(() => {
      window.firstScreenAt = performance.now()
    })
  })
  observer.observe(document, { childList: true, subtree: true })
}

/** From the address to the screen with that text, in milliseconds. */
async function timeStart(browser, address, text, watch = () => {}) {
  const page = await browser.newPage()
  await watch(page)
  await page.addInitScript(noteFirstScreen, text)
  await page.goto(address, { waitUntil: 'commit' })
  const ms = await (await page.waitForFunction('window.firstScreenAt')).jsonValue()
  await page.close()
  // The storage is free for the next page only when this one is gone.
  await pause(200)
  return ms
}

/** The first visit: how long it takes, and what comes over the line until the screen stands. */
async function firstVisit(browser) {
  const answers = []
  const ms = await timeStart(browser, app, 'Buat toko baru', (page) =>
    page.on('response', (response) => {
      // The files for later come over the same line.
      if (response.request().serviceWorker()) return
      const body = response.body()
      body.catch(() => {}) // the page may be gone by then
      answers.push({ askedAt: response.request().timing().startTime, url: response.url(), body })
    }),
  )
  // What loads ahead for the next page comes after it.
  const shownAt = answers[0].askedAt + ms
  const files = answers.filter(({ askedAt }) => askedAt < shownAt)
  const scripts = files.filter(({ url }) => url.endsWith('.js'))
  const bodies = await Promise.all(scripts.map(({ body }) => body))
  const sizes = bodies.filter((body) => !isSqlite(body)).map((body) => gzipSync(body).length)
  return { ms, files: files.length, kb: sizes.reduce((sum, size) => sum + size, 0) / 1024 }
}

const isSqlite = (body) => body.includes('sqlite3_open_v2')

const { createStore } = (await runnerImport('./test/journeys/people.ts')).module

/** From the address to the home of a new store, its form filled in without a pause. */
async function firstHome(browser) {
  const page = await browser.newPage()
  const files = new Set()
  browser.on('request', (request) => request.serviceWorker() || files.add(request.url()))
  awayMs = FAR_AWAY_MS
  const start = performance.now()
  await createStore(page)
  const ms = performance.now() - start
  awayMs = 0
  return { ms, files: files.size }
}

/** As every morning: the store is there, the network is not. The bare page takes turns with the app. */
async function everydayStarts(browser) {
  const page = await browser.newPage()
  await createStore(page)
  for (const address of [app, bare]) {
    await page.goto(address)
    await page.evaluate('navigator.serviceWorker.ready.then(() => {})')
  }
  await page.goto(app)
  const files = await page.evaluate(async () => {
    const kept = await Promise.all(
      (await caches.keys()).map(async (name) => (await caches.open(name)).keys()),
    )
    return kept.flat().length
  })
  await page.close()
  await Promise.all([appServer.close(), benchServer.close()])
  const asked = new Set()
  const watch = (page) =>
    page.on('request', (request) => request.url().startsWith(app) && asked.add(request.url()))
  const best = await bestStarts(browser, watch)
  const slowed = []
  for (const rate of SLOWED) {
    const { app, bare } = await bestStarts(browser, (page) => slowDown(page, rate))
    slowed.push({ rate, timesBare: app / bare })
  }
  return { ...best, slowed, files, startFiles: asked.size }
}

async function bestStarts(browser, watch) {
  const best = { app: Infinity, bare: Infinity }
  for (let i = 0; i < STARTS; i++) {
    best.bare = Math.min(best.bare, await timeStart(browser, bare, 'Sari Dewi', watch))
    best.app = Math.min(best.app, await timeStart(browser, app, 'Sari Dewi', watch))
  }
  return best
}

async function slowDown(page, rate) {
  const devtools = await page.context().newCDPSession(page)
  await devtools.send('Emulation.setCPUThrottlingRate', { rate })
}

async function measureCalls(browser) {
  const page = await browser.newPage()
  page.on('pageerror', (error) => console.error(error))
  await page.goto(bare.replace('bare', 'houses'))
  await page.evaluate('window.houses.buildHouses()')
  const calls = await page.evaluate('window.houses.measureAll()')
  return { calls, join: await page.evaluate('window.houses.measureJoin()') }
}

const msText = (ms) => `${ms.toFixed(ms < 1 ? 3 : ms < 100 ? 1 : 0)} ms`
const line = (name, ...values) =>
  console.log(`  ${name.padEnd(34)}${values.map((value) => value.padStart(12)).join('')}`)

const measured = await withPhone(measureCalls)
const home = await withPhone(firstHome)
const { first, everyday } = await withPhone(async (browser) => ({
  first: await firstVisit(browser),
  everyday: await everydayStarts(browser),
}))

const timesBare = everyday.app / everyday.bare

console.log('\nStart, best')
line('with a store, without a network', msText(everyday.app))
line('a bare page with the libraries', msText(everyday.bare))
line('ratio, aim 1.2', timesBare.toFixed(2))
for (const { rate, timesBare } of everyday.slowed) {
  line(`ratio, slowed ${rate} times, aim 1.6`, timesBare.toFixed(2))
}
line('files of a start', String(everyday.startFiles))
line('on a new phone, once', msText(first.ms))
line('scripts of the first load', `${Math.round(first.kb)} KB`)
line('files of the first load', String(first.files))
line(`first home, ${FAR_AWAY_MS} ms away`, msText(home.ms))
line('files until the first home', String(home.files))
line('files kept to work offline', String(everyday.files))

console.log('\nA new phone joins a house with 200,000 rows')
line('until all is there', msText(measured.join.ms), '  aim 60 s')
line('progress stood still at most', msText(measured.join.stillMs))

console.log('\nCalls in a house of 500 rooms, best')
line('', 'one year', 'three years')
for (const { name, oneYear, threeYears, grows, withinMs } of measured.calls) {
  const remarks = [
    grows && 'grows with the years',
    threeYears > withinMs && `meant to take ${withinMs} ms`,
  ]
  line(name, msText(oneYear), msText(threeYears), `  ${remarks.filter(Boolean).join(', ')}`)
}

if (first.kb > MOST_FIRST_LOAD_KB) {
  console.error(`\nThe first load is above ${MOST_FIRST_LOAD_KB} KB.`)
  process.exitCode = 1
}
if (timesBare > MOST_TIMES_BARE) {
  console.error(`\nA start takes more than ${MOST_TIMES_BARE} times as long as the bare page.`)
  process.exitCode = 1
}
if (measured.calls.find(({ name }) => name === 'home').threeYears > MOST_HOME_MS) {
  console.error(`\nThe home of a house with three years takes more than ${MOST_HOME_MS} ms.`)
  process.exitCode = 1
}
