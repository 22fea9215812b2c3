/*
 * Sends device reports from a test store to a simulated cloud and checks what arrives, what stays
 * pending and what is kept about the last attempt. The clock is set by hand, because a report that
 * arrived puts off the next one for fifteen minutes.
 */
import { expect, test } from 'vitest'
import { connectedStore } from '../../../test/cloud/connected-phones'
import { testStore } from '../../../test/store'
import { setAppClock } from '../../db/clock'
import { insertRow } from '../../db/rows'
import { updateSyncSettings } from '../../store/sync-settings'
import { sendDeviceReport } from './send-report'
import { loadTelemetryState } from './telemetry-state'

const REPORT = 'POST /api/v1/devices/report'
const setClock = (time: string) => setAppClock(() => new Date(`2030-01-01T${time}:00.000Z`))
/** Words without a digit, as errors that differ only in numbers are one. */
const word = (index: number) => `Kind ${String.fromCharCode(0x4e00 + index)}`

test('a report takes fifty errors along, and after a failure none is lost', async () => {
  const { app, cloud } = await connectedStore()
  setClock('10:00')
  // Empties what the setup may have logged, so that exactly sixty errors are pending below.
  app.errorLog.takePending()
  for (let index = 0; index < 60; index++) app.errorLog.record(new Error(word(index)), 'app')
  // The message is 560 characters long, so the stored error must be cut to 300.
  cloud.fail(REPORT, { answer: { status: 503, json: { message: 'Server sibuk. '.repeat(40) } } })
  await sendDeviceReport(app)
  expect(loadTelemetryState(app.db)).toMatchObject({ lastSentAt: null })
  expect(loadTelemetryState(app.db).lastError).toHaveLength(300)

  // A failure sets no time of sending, so the next attempt may follow at once. All sixty errors
  // are pending again.
  await sendDeviceReport(app)
  const [report] = cloud.reports.devices
  expect(report).toMatchObject({
    appVersion: '0.3.0',
    platform: 'android',
    app: 'com.dravio.kos',
    model: 'SM-A155F',
    osRelease: 'Android 14 (API 34)',
    arch: 'arm64-v8a',
    health: { syncEnabled: false, outboxCount: 0, dbSizeBytes: expect.any(Number) },
  })
  expect(report?.errors).toHaveLength(50)
  // Fifty of the sixty went along; the other ten were put back.
  expect(app.errorLog.takePending()).toHaveLength(10)
  expect(loadTelemetryState(app.db)).toMatchObject({ lastError: null })

  // No time has passed since the report, so nothing is sent. At 10:15 the pause is just over.
  await sendDeviceReport(app)
  expect(cloud.reports.devices).toHaveLength(1)
  setClock('10:15')
  await sendDeviceReport(app)
  expect(cloud.reports.devices).toHaveLength(2)
})

test('a report names no tenant, number or token', async () => {
  const { app, cloud } = await connectedStore()
  setClock('10:00')
  const secrets = ['Budi Santoso', '0812-3456-7890', '1370 0123 45678', await app.cloud.apiToken()]
  const [name, phone, account, token] = secrets as [string, string, string, string]
  insertRow(app.db, 'customers', {
    id: 'c1',
    name,
    phone,
    created_at: '2030-01-01',
    updated_at: '2030-01-01',
  })
  // The same text takes two ways into the report: as a logged error and as the last error of sync.
  const message = `Kontrak "${name}" ${phone}, rekening ${account}, ${token}`
  app.errorLog.record(new Error(message), 'app')
  updateSyncSettings(app.db, { lastError: { code: 'SYNC_FAILED', message, at: '2030-01-01' } })
  await sendDeviceReport(app)
  const sent = JSON.stringify(cloud.reports.devices)
  // Shows that the message did arrive; without this the checks below would also pass on an empty
  // report.
  expect(sent).toContain('Kontrak')
  for (const secret of secrets) expect(sent).not.toContain(secret)
})

test('a phone without an account reports nothing and keeps its errors', async () => {
  const { app } = await testStore()
  app.errorLog.record(new Error('x'), 'app')
  await sendDeviceReport(app)
  // The token is asked for before the pending errors are taken, so the log is untouched.
  expect(app.errorLog.takePending()).toHaveLength(1)
})
