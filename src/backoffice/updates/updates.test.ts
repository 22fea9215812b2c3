/*
 * Drives the whole update through a test store: checking, offering, putting off, copying the data
 * and installing. Before each test the clock is fixed, and a simulated cloud offers version 0.3.1
 * to a simulated phone that has 0.3.0. The tests act through `core.updates` and judge by the
 * notice, the page and the first screen. Counting the requests in `cloud.received` shows whether
 * an answer was fetched or remembered.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { StandInCloud } from '../../../test/cloud/cloud'
import { packagePhone } from '../../../test/package-phone'
import { addStaff, emptyApp, restart, type TestApp, testStore } from '../../../test/store'
import { setAppClock } from '../../db/clock'
import { readSettingObject, writeSetting } from '../../store/settings'
import { checkWhenDue } from './check-update'
import { dateText, sizeText } from './update-page'

/**
 * The pattern repeats after 251 bytes and does not end where it began, so the reversed bytes have
 * the same length but another digest.
 */
const content = new Uint8Array(10_000).map((_, at) => at % 251)
let cloud: StandInCloud
let phone: ReturnType<typeof packagePhone>
let store: TestApp

/**
 * Sets the app's clock and leaves it standing; the text is completed to a day in March 2026.
 */
const at = (time: string) => setAppClock(() => new Date(`2026-03-${time}`))
/**
 * Counts downloads of packages and leaves out requests for the feed.
 */
const calls = () => cloud.received.filter(({ name }) => name.endsWith('.apk'))
const backups = async () => (await store.core.backups.page()).files.map(({ name }) => name)
/**
 * `release` is spread last and replaces whole fields, so a test that brings its own `files` does
 * not get the default one beside them. The default package is put into the cloud in either case.
 */
const publish = (release: object = {}) =>
  cloud.updates.publish({
    version: '0.3.1',
    files: [cloud.updates.addPackage('kos-0.3.1.apk', content, { abi: 'arm64-v8a' })],
    ...release,
  })

// The store is given the network and the phone, so both are made before it; the tests change them
// later through the same objects.
beforeEach(async () => {
  at('15T08:00:00Z')
  cloud = new StandInCloud()
  phone = packagePhone()
  store = await testStore({ network: cloud.network, update: phone.update })
  publish({ notes: ['Lebih cepat'], releaseDate: '2026-03-01' })
})

test('an offer is told, put off for a day, and told at once for a newer version', async () => {
  const { core, app } = store
  await checkWhenDue(app)
  // The package has 10,000 bytes, about 0.01 MB, hence "0,0 MB".
  expect(await core.app.updateNotice()).toEqual({
    kind: 'offer',
    title: 'Versi baru 0.3.1 tersedia',
    text: 'Lebih cepat\n\nUkuran unduhan 0,0 MB. Data di HP tetap aman.',
  })
  await core.updates.postpone()
  expect(await core.app.updateNotice()).toBeNull()
  // One minute short of a day after the last check, so no second request goes out.
  at('16T07:59:00Z')
  await checkWhenDue(app)
  expect(cloud.received).toHaveLength(1)
  publish({ version: '0.4.0' })
  // Exactly 24 hours is no longer within the day, so the check runs. What was put off was 0.3.1,
  // and that does not hold back 0.4.0.
  at('16T08:00:00Z')
  await checkWhenDue(app)
  expect(await core.app.updateNotice()).toMatchObject({ title: 'Versi baru 0.4.0 tersedia' })
  await core.updates.postpone()
  // The putting off now lies six days in the future. Taken at its word it would silence the offer
  // until then.
  at('10T08:00:00Z') // the clock had been ahead
  expect(await core.app.updateNotice()).toMatchObject({ kind: 'offer' })
  // With nobody signed in there is no notice.
  app.setUser(undefined)
  expect(await core.app.updateNotice()).toBeNull()
})

test('a version that may not be used any more is stopped, without a network too', async () => {
  publish({ minVersion: '0.3.1' })
  await store.core.updates.check()
  // A restart loses the state in memory. The block has to come from the stored feed, as the
  // request count of one shows.
  const again = await restart(store)
  await again.core.updates.look()
  expect(cloud.received).toHaveLength(1)
  expect(await again.core.app.updateNotice()).toEqual({ kind: 'block' })
  // The block alone does not change the first screen; `require` does that.
  expect(await again.core.app.firstScreen()).toBe('sign-in')
  await again.core.updates.require()
  expect(await again.core.app.firstScreen()).toBe('update')
  expect((await again.core.updates.required()).text).toContain('(0.3.0) sudah tidak didukung')
  // The installed 0.3.0 is now exactly the oldest version allowed, which is enough to lift the
  // block.
  publish({ minVersion: '0.3.0' })
  await again.core.updates.check()
  expect(await again.core.app.firstScreen()).toBe('sign-in')
})

test('nobody is stopped who can not have a newer version', async () => {
  // The release has a package for arm64-v8a alone, so this phone finds none. Even a minimum of 9.0
  // must not lock people out when they have no way forward.
  phone.own = { ...phone.own, abis: ['x86_64'] }
  publish({ minVersion: '9.0' })
  await store.core.updates.check()
  expect(await store.core.app.updateNotice()).toBeNull()
  expect(await store.core.updates.page()).toMatchObject({
    info: 'Aplikasi sudah versi terbaru (0.3.0).',
    offer: undefined,
  })
})

test('in a browser the version that waits takes the place of a package', async () => {
  let isNewerWaiting = false
  const install = vi.fn(async () => ({ status: 'failed', code: 0 }))
  // As in a browser: no version name, no signers and no kinds of packages.
  phone.own = { versionName: null, versionCode: 1, signers: [], abis: [] }
  phone.update.isNewerWaiting = async () => isNewerWaiting
  phone.update.install = install
  publish({ minVersion: '0.3.1', files: [cloud.updates.addPackage('semua.apk', content)] })
  const { core } = store
  await core.updates.check()
  // The feed alone makes no offer here. Until the newer version waits in the browser, the page
  // merely says that it is being prepared.
  expect(await core.app.updateNotice()).toBeNull()
  expect((await core.updates.page()).info).toContain('0.3.1 sedang disiapkan')
  isNewerWaiting = true
  await core.updates.newVersionCame()
  expect(await core.app.updateNotice()).toEqual({ kind: 'block' })
  expect((await core.updates.page()).offer).toMatchObject({ button: 'Pasang', isForced: true })
  // A failed installation can be tried again. `install` gets no path, because there is no package
  // to hand over.
  for (const times of [1, 2]) {
    await core.updates.install()
    expect(install).toHaveBeenCalledTimes(times)
    expect(install).toHaveBeenLastCalledWith()
    expect((await core.updates.page()).error).toContain('Pembaruan gagal dipasang. Coba lagi')
  }
  // Two attempts, but one copy of the data: the second attempt uses the first one's.
  expect(await backups()).toEqual([expect.stringContaining('-sebelum-pembaruan')])
  expect(calls()).toEqual([])
  // It is gone, and there is no network: the old one opens again.
  await core.updates.require()
  expect(await core.app.firstScreen()).toBe('update')
  isNewerWaiting = false
  // From here on the cloud answers everything with 503.
  cloud.fail('*', { answer: { status: 503, json: {} } })
  await core.updates.install()
  expect(await core.app.firstScreen()).toBe('home')
})

test('a package is checked, the data copied, and only one installation runs', async () => {
  const { core } = store
  await core.updates.check()
  const handed: string[] = []
  // Replaced by the promise's own `resolve` once the installer is called, so the test decides when
  // the installation ends.
  let finish = (_: { status: string; code: number }) => {}
  phone.onInstall = async (path) => {
    handed.push(path)
    expect(await backups()).toHaveLength(1)
    return new Promise((resolve) => {
      finish = resolve
    })
  }
  // Not awaited on purpose: the installation stays open while a second one is asked for, which has
  // to return without reaching the installer.
  const first = core.updates.install()
  await core.updates.install()
  await vi.waitFor(() => expect(handed).toEqual(['updates/kos-0.3.1.apk']))
  expect((await core.updates.page()).phase).toBe('installing')
  // A check during an installation must not disturb it; the result below is that of the cancelled
  // installation.
  await core.updates.check()
  finish({ status: 'cancelled', code: 0 })
  await first
  expect(await core.updates.page()).toMatchObject({
    phase: 'idle',
    info: 'Pemasangan dibatalkan. Tekan "Pasang" untuk mencoba lagi.',
    offer: { button: 'Pasang' },
  })
  phone.onInstall = async () => {
    // An installer that throws ends as an error on the page, and the next attempt can still start.
    throw new Error('installer gone')
  }
  await core.updates.install()
  expect((await core.updates.page()).error).toContain('installer gone')
  phone.onInstall = async () => ({ status: 'failed', code: -2 })
  await core.updates.install()
  // Four calls of `install` that reached the installer or were turned away, and a fifth after
  // them, share one download, since the checked package is used again.
  expect(calls()).toHaveLength(1)
  // The phone found the file damaged: it comes anew.
  expect((await core.updates.page()).offer?.button).toBe('Unduh ulang')
  phone.onInstall = async () => ({ status: 'ok', code: 0 })
  await core.updates.install()
  // After the damage the ready package no longer counts, so a second download was needed.
  expect(calls()).toHaveLength(2)
  expect((await core.updates.page()).info).toBe('Pembaruan terpasang.')
})

test('when the data can not be copied, people choose whether to go on', async () => {
  const { core, app } = store
  await core.updates.check()
  // The spy counts calls and still runs the phone's own function.
  const install = vi.spyOn(phone, 'onInstall')
  // Makes the copy fail with a reason that has to reach the page.
  vi.spyOn(app.phone, 'copies').mockRejectedValue(new Error('penuh'))
  await core.updates.install()
  expect(install).not.toHaveBeenCalled()
  expect(await core.updates.page()).toMatchObject({
    phase: 'idle',
    copyProblem: expect.stringContaining('penuh'),
  })
  // Going on without a copy takes this explicit option; the plain call above stopped before the
  // installer.
  await core.updates.install({ withoutCopy: true })
  expect(install).toHaveBeenCalledOnce()
})

test('the installation goes on when the phone allows it, once', async () => {
  const { core } = store
  const install = vi.spyOn(phone, 'onInstall')
  phone.isAllowed = false
  await core.updates.check()
  await core.updates.install()
  // Coming back without having given permission changes nothing: the installation goes on waiting.
  await core.updates.resumeAfterPermission()
  expect((await core.updates.page()).phase).toBe('needPermission')
  phone.isAllowed = true
  // Two returns at the same moment may start one installation between them.
  await Promise.all([core.updates.resumeAfterPermission(), core.updates.resumeAfterPermission()])
  expect(install).toHaveBeenCalledOnce()
  // Nothing waits any more, so a later return does not install again.
  await core.updates.resumeAfterPermission()
  expect(install).toHaveBeenCalledOnce()
})

test('nothing wrong is installed', async () => {
  const { core } = store
  const install = vi.spyOn(phone, 'onInstall')
  // Tries to install and looks for the reason on the page. The cases set up what the phone reads
  // from the package beforehand.
  const fails = async (text: string) => {
    await core.updates.install()
    expect((await core.updates.page()).error).toContain(text)
  }
  await core.updates.check()
  // Kept as the base, so that the cases below spoil one field each.
  const right = phone.offered!
  phone.offered = undefined
  await fails('tidak bisa dibaca')
  phone.offered = { ...right, package: 'com.lain' }
  await fails('bukan pembaruan Dravio Kos')
  phone.offered = { ...right, versionCode: 30 }
  await fails('tidak sesuai info pembaruan')
  phone.offered = { ...right, signers: ['bb'] }
  await fails('kunci yang berbeda')
  // Same name and length but other bytes, while the feed that was read still has the old digest.
  cloud.updates.addPackage('kos-0.3.1.apk', content.toReversed())
  // The good package must leave the phone first, or it would be used again and the changed one
  // never fetched.
  await phone.update.packages.remove('updates')
  await fails('tidak cocok dengan sidik sha256')
  // A package with the wrong digest is not left on the phone.
  expect(await phone.update.packages.list('updates')).toEqual([])
  publish({ signerSha256: 'cd'.repeat(32) })
  await core.updates.check()
  // With the signer named in the feed, the mismatch is found before a download: the count stays
  // the same.
  const before = calls().length
  await fails('kunci yang berbeda')
  expect(calls()).toHaveLength(before)
  expect(install).not.toHaveBeenCalled()
})

test('a check that failed is told to who asked; no release is none', async () => {
  const { core, db } = store
  // Two failures: one for `look`, which keeps quiet about it, and one for `check`, which tells it.
  // The third request succeeds.
  cloud.fail('*', { answer: { status: 503, json: {} } }, { times: 2 })
  await core.updates.look()
  expect((await core.updates.page()).error).toBeUndefined()
  await core.updates.check()
  expect((await core.updates.page()).error).toBe('Server pembaruan menjawab 503. Coba lagi nanti.')
  await core.updates.check()
  // What was learned on one channel does not hold for another, so the feed and the times of the
  // successful check are cleared with the change.
  await core.updates.changeChannel('beta')
  expect(readSettingObject(db, 'update.mobile')).toEqual({
    channel: 'beta',
    lastCheckAt: null,
    lastFeed: null,
    postponedVersion: null,
    postponedAt: null,
  })
  // Nothing is published on beta. That counts as an answer: no error, and the time of the check is
  // noted.
  await core.updates.check()
  expect(await core.updates.page()).toMatchObject({
    error: undefined,
    info: 'Aplikasi sudah versi terbaru.',
    lastCheck: expect.stringContaining('15 Mar 2026'),
  })
  // An unknown channel, a feed of another app and a number for a time: the page still opens, with
  // the defaults.
  writeSetting(db, 'update.mobile', { channel: 'x', lastFeed: { app: 'com.lain' }, lastCheckAt: 1 })
  expect(await core.updates.page()).toMatchObject({ channel: 'stable', lastCheck: undefined })
})

test('only who may make copies is asked for a PIN, and an empty phone has nobody', async () => {
  // Budi is a cashier and must be missing from the list below.
  addStaff(store, 'CASHIER', { name: 'Budi' })
  expect(await store.core.updates.copyMakers()).toMatchObject([{ name: 'Sari Dewi' }])
  expect(await (await emptyApp()).core.updates.copyMakers()).toEqual([])
})

test('a version enters quietly only with a copy, and not when it was put off', async () => {
  const { core } = store
  expect(await core.updates.mayUpdateQuietly()).toBe(true)
  // The second question finds the copy made for the first, so there is still one.
  expect(await core.updates.mayUpdateQuietly()).toBe(true)
  expect(await backups()).toHaveLength(1)
  await core.updates.check()
  // Putting the version off also forbids the quiet way in.
  await core.updates.postpone()
  expect(await core.updates.mayUpdateQuietly()).toBe(false)
})

// The two sides of the 10 MB limit, one byte apart, and a value well below it.
test.each([
  [10_485_759, '10,0 MB'],
  [10_485_760, '10 MB'],
  [5_242_880, '5,0 MB'],
])('%i bytes read %s', (bytes, text) => expect(sizeText(bytes)).toBe(text))

test('a day without a time is that day, and nonsense is none', () => {
  expect(dateText('2026-03-01')).toBe('1 Mar 2026')
  expect(['besok', null, ''].map(dateText)).toEqual(['', '', ''])
})
