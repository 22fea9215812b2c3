/*
 * Breaks off a restore at five moments and checks which data the next start opens, then tries
 * copies that were only downloaded and copies that replace a damaged database. For the first part
 * `stopAt` is put as text before the worker's code, where it freezes the worker at one moment and
 * tells the page over a BroadcastChannel. The browser's data stays in one folder through all
 * rounds, so each round starts from what the last one left behind.
 */
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, type Page } from '@playwright/test'
import { browserOn } from './browser-to-kill'
import { damagedHouse, fillPhone, houseOfTwoBuildings } from './filled-phone'
import { createStore, openFromHome, signIn } from './people'
import { test } from './thumb'

/**
 * In the order of a restore: where it can end, whose data the next start opens, and what ends. Up to the
 * last step nothing is touched that the next start needs.
 */
const moments = [
  ['the copy is about to be taken over', 'Kos Anggrek', 'app'],
  ['the copy lies beside the database', 'Kos Anggrek', 'app'],
  ['the data of now is about to be copied', 'Kos Anggrek', 'app'],
  ['the copy is about to take the place', 'Kos Anggrek', 'phone'],
  ['the copy has taken the place', 'Kos Melati', 'phone'],
] as const

/**
 * The union of the five texts, which `as const` keeps as literals. A misspelt moment in a `stop`
 * call doesn't compile.
 */
type Moment = (typeof moments)[number][0]

interface Access {
  truncate(size: number): void
  flush(): void
}

/** Stands before the core's own code: at the moment it says so and does nothing any more. */
function stopAt(moment: Moment) {
  // The message has to go out before the loop, since nothing runs in this worker afterwards. The
  // endless loop holds its thread, so neither a later step of the restore nor any tidying up after
  // an error can happen, just as when the app dies.
  const stop = (here: Moment) => {
    if (here !== moment) return
    new BroadcastChannel('stopped').postMessage(here)
    for (;;);
  }
  // Keeps the hooks on flush, folders and moves quiet until a restore has begun. Other work of the
  // core uses the same calls and must pass.
  let isRestoring = false
  // Only the core that takes a copy over empties a file to the last byte.
  const access = (globalThis as unknown as { FileSystemSyncAccessHandle: { prototype: Access } })
    .FileSystemSyncAccessHandle.prototype
  // The browser's own methods are kept and called with the same `this`, so up to the chosen moment
  // the restore does its real work on real files.
  const { truncate, flush } = access
  access.truncate = function (size) {
    if (size === 0) {
      isRestoring = true
      stop('the copy is about to be taken over')
    }
    return truncate.call(this, size)
  }
  access.flush = function () {
    // Here the real call comes first: the copy must be written out before the worker stops.
    flush.call(this)
    if (isRestoring) stop('the copy lies beside the database')
  }
  const folder = FileSystemDirectoryHandle.prototype
  const { getDirectoryHandle } = folder
  folder.getDirectoryHandle = function (name, options) {
    if (isRestoring && name === '.copies') stop('the data of now is about to be copied')
    return getDirectoryHandle.call(this, name, options)
  }
  const file = FileSystemFileHandle.prototype as unknown as {
    move: (...to: unknown[]) => Promise<void>
  }
  const { move } = file
  file.move = async function (...to) {
    if (isRestoring) stop('the copy is about to take the place')
    // Without this await the second stop could come before the file has really moved.
    await move.apply(this, to)
    if (isRestoring) stop('the copy has taken the place')
  }
}

async function rename(page: Page, name: string) {
  await openFromHome(page, 'settings-profile')
  await page.getByLabel('Nama kos').fill(name)
  await page.getByTestId('profile-save').click()
  await expect(page.getByText('Tersimpan')).toBeVisible()
}

/** Of several copies the one that was made first. */
async function restoreOldest(page: Page) {
  await openFromHome(page, 'settings-backup')
  await page.getByRole('button', { name: 'Pilihan dravio-' }).last().click()
  await page.getByTestId('backup-restore').click()
  await page.getByTestId('backup-restore-ok').click()
}

test('a phone that dies during a restore opens the store as it was, or as it was copied', async ({
  baseURL,
}) => {
  test.slow() // it starts three browsers
  // The folder outlives each browser: what a killed one had written is what the next one finds.
  const folder = await mkdtemp(join(tmpdir(), 'phone-'))
  let phone = await browserOn(folder, baseURL!)
  let { page } = phone
  await createStore(page)
  await openFromHome(page, 'settings-backup')
  await page.getByTestId('backup-now').click()
  await expect(page.getByText('Backup dibuat')).toBeVisible()
  // Renamed after the backup, so the heading tells the two states apart: "Kos Anggrek" is the
  // store as it was, "Kos Melati" the copy.
  await rename(page, 'Kos Anggrek')

  let name = 'Kos Anggrek'
  // A round checks the outcome of the one before it, because `name` changes only at its end. The
  // outcome of the last moment is checked after the loop.
  for (const [moment, nextName, dies] of moments) {
    page = await phone.endPage(page)
    await page.route('**/core.worker*.js', async (route) => {
      const body = await (await route.fetch()).text()
      const contentType = 'text/javascript'
      // The function travels as its source text, so it may use nothing declared outside itself,
      // and the moment is handed in as a JSON literal. It has to stand before the body, so that
      // the methods are replaced before the core calls them.
      await route.fulfill({ contentType, body: `(${stopAt})(${JSON.stringify(moment)});${body}` })
    })
    await signIn(page)
    await expect(page.getByRole('heading', { name })).toBeVisible()
    // Not awaited yet: the listener must be there before the restore starts, as a BroadcastChannel
    // keeps nothing for those who come late.
    const stopped = page.evaluate(
      () =>
        new Promise((resolve) => {
          new BroadcastChannel('stopped').onmessage = ({ data }) => resolve(data)
        }),
    )
    await restoreOldest(page)
    expect(await stopped).toBe(moment)
    name = nextName
    // When only the app dies, the browser lives on and the next round ends the page. Otherwise the
    // whole browser is killed and a new one opens the same folder.
    if (dies !== 'phone') continue
    await phone.kill()
    phone = await browserOn(folder, baseURL!)
    page = phone.page
  }

  await signIn(page)
  await expect(page.getByRole('heading', { name })).toBeVisible()
  await phone.kill()
  await rm(folder, { recursive: true, force: true })
})

test('a copy that the browser only downloads is found again, and can be sent on', async ({
  page,
}) => {
  await createStore(page)
  await openFromHome(page, 'settings-backup')
  await page.getByTestId('backup-now').click()
  await page.getByRole('button', { name: 'Pilihan dravio-' }).click()
  const download = page.waitForEvent('download')
  await page.getByTestId('backup-share').click()
  const name = (await download).suggestedFilename()
  // The expected text is built from the name the browser was given, so the message must name that
  // very file.
  await expect(page.getByText(`${name} ada di folder Download.`)).toBeVisible()
  await page.getByTestId('file-downloaded-ok').click()
  await expect(page.getByTestId('backup-now')).toBeEnabled()
})

/** Two copies of a database, as the app keeps them. */
const addCopies = (page: Page, database: string) =>
  page.evaluate(async (copy) => {
    // Goes one folder deeper with each pass and ends in files/backups.
    let folder = await navigator.storage.getDirectory()
    for (const name of ['files', 'backups']) {
      folder = await folder.getDirectoryHandle(name, { create: true })
    }
    const content = Uint8Array.from(atob(copy), (sign) => sign.charCodeAt(0))
    for (const name of ['dravio-20261230-083000-auto.sqlite', 'dravio-20261231-083000.sqlite']) {
      const file = await folder.getFileHandle(name, { create: true })
      const writing = await file.createWritable()
      await writing.write(content)
      await writing.close()
    }
  }, database)

test('a damaged database is told, and a copy on the phone takes its place', async ({ page }) => {
  const database = await houseOfTwoBuildings()
  // Overwrites bytes 100 to 4095. The first 100, SQLite's file header, stay whole, so the file
  // still begins like a database and the damage lies behind that.
  const damaged = Buffer.from(database, 'base64').fill(7, 100, 4096)
  await fillPhone(page, damaged.toString('base64'))
  await addCopies(page, database)
  await page.goto('/')
  await expect(page.getByText('Data di HP ini rusak')).toBeVisible()
  // The files were written just now, so this time can only come from the name: 20261230-083000 is
  // shown as 30 Des 2026, 08.30.
  await page.getByText('30 Des 2026, 08.30').click()
  await page.getByRole('button', { name: 'Pulihkan backup 30 Des 2026, 08.30' }).click()
  await page.getByTestId('login-sari').click()
})

test('who can not sign in any more because of the damage finds the copies, too', async ({
  page,
}) => {
  // Unlike the test above, the damage shows only when someone tries to sign in, and the rescue has
  // to be offered there.
  await fillPhone(page, await damagedHouse())
  await addCopies(page, await houseOfTwoBuildings())
  await signIn(page)
  await page.getByTestId('rescue-restore').click()
  await expect(page.getByText('Siapa yang bertugas?')).toBeVisible()
  await signIn(page)
  await expect(page.getByText('Halo, Sari Dewi')).toBeVisible()
})
