/*
 * Runs the daily report against a test cloud and a movable clock, checking when the mail goes out,
 * whose figures it holds and who may set the address. openAt stands for opening the app: it moves
 * the clock, runs the report once and returns the subjects received so far. Its results therefore
 * grow over a test, and a length that stays the same means nothing more arrived.
 */
import { beforeEach, expect, test } from 'vitest'
import { connectedStore, newOwner } from '../../../test/cloud/connected-phones'
import { sell } from '../../../test/sales'
import { activityLog, addStaff, restart, signInAs, testStore } from '../../../test/store'
import { setAppClock } from '../../db/clock'
import { writeSetting } from '../../store/settings'
import { runDailyEmailReport } from './daily-email'
import { readDailyEmailSetting } from './daily-email-setting'

const EMAIL = 'POST /api/v1/devices/email'

let shop: Awaited<ReturnType<typeof connectedStore>>

beforeEach(async () => {
  shop = await connectedStore()
})

/**
 * The blanks around the address must be gone from what is sent and logged.
 */
const wanted = { enabled: true, to: ' sari@kos.example ' }

/** Opens the app at that time of the phone, and says which days were reported so far. */
async function openAt(time: string) {
  setAppClock(() => new Date(`2026-03-${time}`))
  await runDailyEmailReport(shop.app)
  return shop.cloud.reports.emails.map(({ subject }) => String(subject).split(' — ')[0])
}

test('yesterday goes out once, in the first minutes after six, with the eyes of the owner', async () => {
  // One minute before midnight, so the sale belongs to the last day of February and to the report
  // sent on 1 March.
  setAppClock(() => new Date('2026-02-28T23:59'))
  sell(shop, { prices: [75_000] })
  await shop.core.dailyReport.save(wanted)
  // This role may not read the figures itself, yet the mail below still holds the sales.
  signInAs(shop, addStaff(shop, 'PETUGAS'))
  expect(await openAt('01T05:59')).toEqual([])
  expect(await openAt('01T06:00')).toEqual(['Laporan Sabtu, 28 Februari 2026'])
  expect(shop.cloud.reports.emails[0]).toEqual({
    to: 'sari@kos.example',
    subject: 'Laporan Sabtu, 28 Februari 2026 — Kos Melati',
    message: expect.stringContaining('Omzet (penjualan neto): Rp75.000'),
    replyTo: null,
    fromName: 'Kos Melati',
  })
  expect(await openAt('01T23:00')).toHaveLength(1)
  expect(await openAt('02T06:00')).toHaveLength(2)
})

test('after a lost answer or a refusal the next try waits an hour, also in a new app', async () => {
  await shop.core.dailyReport.save(wanted)
  // The mail arrives and only its answer is lost, so it is counted here while lastSentFor stays
  // empty.
  shop.cloud.fail(EMAIL, { breaks: 'after' })
  expect(await openAt('02T07:00')).toHaveLength(1)
  expect(await shop.core.dailyReport.form()).toMatchObject({
    problem: expect.stringContaining('Server tidak bisa dihubungi'),
  })
  // The wait must outlive the app, which works because lastAttemptAt is stored before the sending.
  Object.assign(shop, await restart(shop))
  // 59 minutes after the try at 07:00; the full hour is reached at 08:00.
  expect(await openAt('02T07:59')).toHaveLength(1)
  shop.cloud.fail(EMAIL, {
    answer: { status: 429, json: { code: 'X', message: 'Terlalu sering' } },
  })
  expect(await openAt('02T08:00')).toHaveLength(1)
  expect(readDailyEmailSetting(shop.db)).toMatchObject({
    lastError: 'Terlalu sering',
    lastSentFor: null,
  })
  // The same day arrives a second time, because the phone never learned of the first arrival.
  // After this success 10:00 adds nothing.
  expect(await openAt('02T09:00')).toHaveLength(2)
  expect(await openAt('02T10:00')).toHaveLength(2)
  expect(readDailyEmailSetting(shop.db)).toMatchObject({
    lastError: null,
    lastSentFor: '2026-03-01',
  })
})

test('another address is tried at once', async () => {
  await shop.core.dailyReport.save(wanted)
  // An answer that is a web page instead of JSON counts as a failure, which would start the hour's
  // wait.
  shop.cloud.fail(EMAIL, { answer: { text: '<html>Masuk ke WiFi</html>' } })
  await openAt('02T07:00')
  signInAs(shop, shop.ownerId)
  await shop.core.dailyReport.save({ ...wanted, to: 'budi@kos.example' })
  // Just a minute after the failed try: saving the new address cleared lastAttemptAt.
  expect(await openAt('02T07:01')).toHaveLength(1)
  expect(shop.cloud.reports.emails).toMatchObject([{ to: 'budi@kos.example' }])
})

test('only the owner says where the figures go, and to a real address', async () => {
  const save = (form: object) => shop.core.dailyReport.save({ ...wanted, ...form })
  const offered = async () => (await shop.core.dailyReport.form()).values
  expect(await offered()).toEqual({ enabled: false, to: newOwner.email })
  expect(() => save({ to: '' })).toThrow('Alamat e-mail tidak valid.')
  expect(() => save({ enabled: false, to: 'sari@kos' })).toThrow('Alamat e-mail tidak valid.')
  save({})
  save({ enabled: false, to: '' })
  // The two refused saves left no entry.
  expect(activityLog(shop, { entityId: 'reports.dailyEmail' })).toMatchObject([
    { after: { enabled: true, email: 'sari@kos.example' } },
    { after: { enabled: false } },
  ])
  signInAs(shop, addStaff(shop, 'ADMIN'))
  expect(() => save({})).toThrow('Hanya Pemilik')
  // The owner's account address is not offered to an ADMIN.
  expect(await offered()).toEqual({ enabled: false, to: '' })
})

// Only the boolean true switches the report on, and the address must be a text; a damaged setting
// reads as switched off or without an address.
test.each([{}, { enabled: 'true', to: 'a@b.id' }, { enabled: true, to: 7 }, 'damaged'])(
  'nothing is sent with the setting %j',
  async (setting) => {
    writeSetting(shop.db, 'reports.dailyEmail', setting)
    expect(await openAt('02T07:00')).toEqual([])
  },
)

test('a phone without an account calls nobody and says so', async () => {
  const { app, core, db } = await testStore()
  core.dailyReport.save(wanted)
  setAppClock(() => new Date('2030-03-02T07:00'))
  await runDailyEmailReport(app)
  // Without a token the run stops before it notes an attempt, so no failure is stored either.
  expect(readDailyEmailSetting(db)).toMatchObject({ lastAttemptAt: null, lastError: null })
  expect(await core.dailyReport.form()).toMatchObject({
    problem: expect.stringContaining('akun pemilik'),
  })
})
