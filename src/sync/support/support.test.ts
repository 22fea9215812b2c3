/*
 * Plays the life of a support report against a test cloud: it is submitted, waits in a queue when
 * it cannot go, is sent later or refused, and is answered by the team. `submitReport` and `reply`
 * try to send at once, `sendQueued` tries again what waits, and `refreshSupport` also asks for
 * answers. `cloud.fail` prepares how the next requests to a route go wrong, so its place among the
 * sends decides what a test proves. The helpers share `phone`, which is new for each test.
 */
import { beforeEach, expect, test } from 'vitest'
import { connectedStore, storeWithCloud } from '../../../test/cloud/connected-phones'
import { addStaff, emptyApp, restart, signInAs, type TestApp } from '../../../test/store'
import { setAppClock } from '../../db/clock'
import { pullTickets } from './pull-tickets'
import { refreshSupport } from './refresh-support'
import { replyNotice } from './reply-notice'
import { sendQueued } from './send-queue'
import type { NewReport } from './submit-report'

const TICKETS = 'POST /api/v1/support/tickets'
const REPLY = 'POST /api/v1/support/tickets/:number/messages'
const PICTURE = 'PUT /api/v1/support/tickets/:number/attachments/:id'

const report: NewReport = {
  category: 'PRINTER',
  story: 'Struk keluar kosong sejak pagi.',
  whatsApp: '0812 3456 7890',
  info: null,
}

/** The smallest JPEG that can be read through. */
const picture = Uint8Array.from([0xff, 0xd8, 0xff, 0xda, 0, 2, 1, 2, 3, 0xff, 0xd9])
/**
 * The status decides what follows: here 400 and 413 stop an item until somebody acts, while 401,
 * 408, 429, 500 and 503 leave it waiting. The message ends up in the text that the user reads.
 */
const refused = (status: number) => ({ answer: { status, json: { message: 'Ditolak.' } } })

let phone: Awaited<ReturnType<typeof storeWithCloud>>
beforeEach(async () => {
  phone = await storeWithCloud()
})

const submit = (pictures = 0, changes: Partial<NewReport> = {}) =>
  phone.core.support.submitReport({ ...report, ...changes }, Array(pictures).fill(picture))
const storedPictures = () => phone.app.phone.files.list('support')
const rows = ({ core }: Pick<TestApp, 'core'> = phone) => core.support.reportList()
/**
 * Takes a number or a `clientId`. The page is null for somebody who may not read the report.
 */
const page = (key: string) => phone.core.support.reportPage(key)!

test('a report without a network waits, also for the next start, and goes once', async () => {
  // With `before` the request never reaches the cloud. The returned function ends the failure.
  const online = phone.cloud.fail('*', { breaks: 'before' }, { times: 99 })
  const { clientId, number } = await submit(2)
  expect(number).toBeNull()
  const waiting = 'Printer atau struk · Menunggu dikirim'
  expect(rows()).toMatchObject([{ title: 'Menunggu dikirim', details: waiting, isWaiting: true }])
  expect(page(clientId).messages).toMatchObject([{ pictures: '2 gambar menunggu dikirim' }])

  const next = await restart(phone)
  signInAs(next, phone.ownerId)
  online()
  // The answer is lost on its way.
  phone.cloud.fail(TICKETS, { breaks: 'after' })
  await refreshSupport(next.app)
  await refreshSupport(next.app)
  // One POST in the log, although an answer was lost. `allTickets` leaves out a waiting report
  // whose `clientId` has arrived, so it is not listed twice either.
  expect(phone.cloud.receivedBy(TICKETS)).toHaveLength(1)
  expect(phone.cloud.support.pictures.size).toBe(2)
  expect(await storedPictures()).toEqual([])
  const [row] = rows(next)
  expect(row).toMatchObject({ title: expect.stringMatching(/^TK-\d{8}-0001$/), isWaiting: false })
  expect(next.core.support.reportPage(row!.key)?.messages).toMatchObject([
    { text: report.story, pictures: '2 gambar terkirim' },
  ])
})

// Lengths are those of the trimmed text: ' sembilan. ' has 11 characters but counts as 9, which is
// too few. All cases carry four pictures, so the first three also show that text and WhatsApp
// number are checked before the pictures.
test.each([
  [{ story: ' sembilan. ' }, 'TEXT_TOO_SHORT'],
  [{ story: '🏠'.repeat(2001) }, 'TEXT_TOO_LONG'],
  [{ whatsApp: ' ' }, 'WHATSAPP_REQUIRED'],
  [{}, 'TOO_MANY_PICTURES'],
])('a report with %j is refused as %s before it is stored', async (changes, code) => {
  await expect(submit(4, changes)).rejects.toMatchObject({ code })
  expect(rows()).toEqual([])
  expect(await storedPictures()).toEqual([])
  expect(phone.cloud.received).toEqual([])
})

test('the longest story goes, and a connected phone needs no WhatsApp number', async () => {
  phone = await connectedStore()
  // A house takes two UTF-16 units, so this story has a `length` of 4000 and still passes as 2000
  // characters. An unknown category goes as `OTHER`.
  await submit(0, { story: '🏠'.repeat(2000), whatsApp: '', category: 'X' })
  const [call] = phone.cloud.receivedBy(TICKETS)
  expect(call?.body).toMatchObject({
    whatsapp: null,
    category: 'OTHER',
    reporterName: 'Sari Dewi',
    reporterUserId: phone.ownerId,
  })
})

test('a report that is refused at once stays in its form only', async () => {
  // A refusal at the first try is thrown to the form, which still has the text. A copy in the
  // queue would stand beside the report that is submitted next.
  phone.cloud.support.dailyLimit = 0
  await expect(submit(1)).rejects.toThrow('Terlalu banyak laporan hari ini.')
  expect(rows()).toEqual([])
  expect(await storedPictures()).toEqual([])
})

test('a report that is refused later says so, and is sent again or removed', async () => {
  const online = phone.cloud.fail('*', { breaks: 'before' }, { times: 99 })
  const [first, second] = [await submit(1), await submit()]
  online()
  // One refusal for each report. If a refused one were tried again by itself, it would get through
  // or use up the refusal meant for the other, and the two rows would not both say `Gagal
  // dikirim`.
  phone.cloud.fail(TICKETS, refused(400), { times: 2 })
  await sendQueued(phone.app)
  await sendQueued(phone.app)
  expect(rows()).toMatchObject([{ title: 'Gagal dikirim' }, { title: 'Gagal dikirim' }])
  expect(page(first.clientId).refused).toMatchObject([
    { text: 'Laporan ini tidak bisa dikirim: Ditolak.', isWhole: true },
  ])
  await phone.core.support.removeRefused(first.clientId)
  expect(await storedPictures()).toEqual([])
  await phone.core.support.sendRefusedAgain(second.clientId)
  expect(rows()).toMatchObject([{ isWaiting: false }])
})

test.each([401, 408, 500, 503])('status %i means later', async (status) => {
  phone.cloud.fail(TICKETS, refused(status))
  const { clientId } = await submit()
  expect(page(clientId)).toMatchObject({ title: 'Menunggu dikirim', refused: [] })
  // An HTML page, such as a WiFi login, does not prove that the report arrived, so it must stay
  // queued. Each `fail` covers one request, hence the third try gets through.
  phone.cloud.fail(TICKETS, { answer: { text: '<html>Masuk ke WiFi</html>' } })
  await sendQueued(phone.app)
  expect(phone.cloud.support.tickets).toEqual([])
  await sendQueued(phone.app)
  expect(phone.cloud.support.tickets).toHaveLength(1)
})

test('a phone that the cloud no longer knows can still report', async () => {
  phone = await connectedStore()
  const RENEWAL = 'POST /api/v1/devices/token'
  phone.cloud.accounts.expireTokens()
  // Renewal stays refused to the end, so the second try succeeds without a renewed token.
  phone.cloud.fail(RENEWAL, refused(401), { times: 99 })
  expect((await submit()).number).toBeNull()
  await sendQueued(phone.app)
  expect(rows()).toMatchObject([{ isWaiting: false }])
  expect(await phone.core.support.reportForm('help', 'id')).toMatchObject({ needsWhatsApp: true })
})

test('a refused picture holds up no other, and is sent again or removed', async () => {
  const busy = phone.cloud.fail(PICTURE, refused(429), { times: 99 })
  const number = (await submit(3)).number!
  busy()
  // Of three pictures two are refused and one goes. They form one entry of the page, and its
  // `clientId` stands for the group. Sent again, one is refused and one goes: 2 sent, 1 refused,
  // until that one is removed.
  phone.cloud.fail(PICTURE, refused(413), { times: 2 })
  await sendQueued(phone.app)
  const [pictures] = page(number).refused
  expect(pictures?.text).toBe('2 gambar tidak bisa dikirim: Ditolak.')
  expect(page(number).messages).toMatchObject([{ pictures: '1 gambar terkirim' }])
  phone.cloud.fail(PICTURE, refused(413))
  await phone.core.support.sendRefusedAgain(pictures!.clientId)
  expect(page(number).messages).toMatchObject([{ pictures: '2 gambar terkirim' }])
  await phone.core.support.removeRefused(pictures!.clientId)
  expect(page(number).refused).toEqual([])
  expect(await storedPictures()).toEqual([])
})

test('a reply waits for the network, and a refused one says so', async () => {
  const number = (await submit()).number!
  const { support } = phone.core
  await expect(support.reply(number, ' ')).rejects.toThrow('Tulis balasan dulu.')
  // Thrown to the writer at once, so nothing may be queued. The two messages at the end, story and
  // reply, confirm it.
  phone.cloud.fail(REPLY, refused(400))
  await expect(support.reply(number, 'Masih kosong.')).rejects.toThrow('Ditolak.')
  // A busy cloud is no refusal: `reply` resolves and the text waits. The later 400 has no caller
  // to be thrown to and is shown on the page instead.
  phone.cloud.fail(REPLY, refused(429))
  await support.reply(number, 'Masih kosong.')
  expect(page(number).messages.at(-1)).toMatchObject({ time: 'Menunggu dikirim' })
  phone.cloud.fail(REPLY, refused(400))
  await sendQueued(phone.app)
  expect(page(number).messages.at(-1)).toMatchObject({ time: 'Gagal dikirim' })
  const [reply] = page(number).refused
  expect(reply).toMatchObject({ text: 'Balasan ini tidak bisa dikirim: Ditolak.', isWhole: false })
  await support.sendRefusedAgain(reply!.clientId)
  expect(phone.cloud.support.tickets[0]?.messages).toHaveLength(2)
  expect(page(number)).toMatchObject({ refused: [], messages: [{}, { text: 'Masih kosong.' }] })
})

test('an answer of the team is told once, to who may read it, until it was opened', async () => {
  const { app, cloud, core, ownerId } = phone
  const guard = addStaff(phone, 'PETUGAS')
  const number = (await submit()).number!
  signInAs(phone, guard)
  expect(rows()).toEqual([])
  expect(core.support.reportPage(number)).toBeNull()
  // The guard gets the same answer as for a report that does not exist.
  await expect(core.support.reply(number, 'Halo')).rejects.toThrow('Laporan tidak ditemukan')
  cloud.support.answer(number, 'Cek kertasnya, ya.')
  await refreshSupport(app, true)
  // Asking for the guard, or with nobody signed in, must not use up the notice: the owner still
  // gets it below.
  expect(await replyNotice(app)).toBeNull()
  app.setUser(undefined)
  expect(await replyNotice(app)).toBeNull()

  signInAs(phone, ownerId)
  expect(core.support.helpPage().reports).toBe('1 balasan baru dari tim')
  expect(await replyNotice(app)).toBe(number)
  core.support.markSeen(number)
  expect(core.support.helpPage().reports).toBe('1 laporan')
  expect(await replyNotice(app)).toBeNull()
  cloud.support.answer(number, 'Sudah dicek?')
  await refreshSupport(app, true)
  // This answer is still unread, but its notice has been shown, and another refresh must not bring
  // it up again.
  core.app.replyNoticeShown()
  await refreshSupport(app, true)
  expect(await replyNotice(app)).toBeNull()
})

test('a reply is fetched, too, when a later report has been sent meanwhile', async () => {
  const { app, cloud } = phone
  const number = (await submit()).number!
  await pullTickets(app, true)
  cloud.support.answer(number, 'Cek kertasnya, ya.')
  // Makes the second report later than the answer. A pull that asked only for changes since that
  // report would skip the answer to the first.
  await new Promise((resolve) => setTimeout(resolve, 5))
  await submit()
  await refreshSupport(app, true)
  expect(page(number).messages).toMatchObject([{}, { text: 'Cek kertasnya, ya.' }])
  expect(await replyNotice(app)).toBe(number)
})

test('a reply is told, too, when it came with the answer to what was sent', async () => {
  const { app, cloud, core } = phone
  const number = (await submit()).number!
  await pullTickets(app, true)
  // The team answers while the reply waits offline, and sending the reply then brings that answer
  // back with it. The notice must not depend on a pull having found it.
  const online = cloud.fail('*', { breaks: 'before' }, { times: 99 })
  await core.support.reply(number, 'Masih kosong.')
  online()
  cloud.support.answer(number, 'Cek kertasnya, ya.')
  await refreshSupport(app)
  expect(await replyNotice(app)).toBe(number)
})

test('who reads a reply from its notification is not told of it for two minutes', async () => {
  const { app, cloud, core } = phone
  const number = (await submit()).number!
  const setClock = (time: string) => setAppClock(() => new Date(`2030-01-01T${time}.000Z`))
  // The quiet time starts with `fetchReply` at 10:00:00. The first answer comes at 0 seconds and
  // is not told; at 10:02:00 exactly 120 seconds have passed and the next one is.
  setClock('10:00:00')
  await core.support.fetchReply(number)
  cloud.support.answer(number, 'Halo')
  await refreshSupport(app, true)
  expect(await replyNotice(app)).toBeNull()
  setClock('10:02:00')
  cloud.support.answer(number, 'Halo lagi')
  await refreshSupport(app, true)
  expect(await replyNotice(app)).toBe(number)
})

test('the team is asked every fifteen minutes, for what is new, and never without a reason', async () => {
  const { app, cloud, db } = phone
  const LIST = 'GET /api/v1/support/tickets'
  const setClock = (time: string) => setAppClock(() => new Date(`2030-01-01T${time}.000Z`))
  // Without a report there is nothing to ask about, so even this call makes no request.
  await pullTickets(app, true)
  expect(cloud.received).toEqual([])
  // A stored key of another form is replaced when a report is sent: this one has 32 characters and
  // a `=`, the new one 43 and none.
  db.writeMeta('support_install_key', `${'a'.repeat(31)}=`)
  await submit()
  const key = db.readMeta('support_install_key')
  expect(key).toMatch(/^[\w-]{43}$/)
  setClock('10:00:00')
  // A failed pull does not start the wait. So the one at 10:00:00 goes at once, 10:14:59 is a
  // second too early, and 10:15:00 goes again: two requests in the log, as the broken one never
  // arrived.
  cloud.fail(LIST, { breaks: 'before' })
  await pullTickets(app)
  for (const time of ['10:00:00', '10:14:59', '10:15:00']) {
    setClock(time)
    await pullTickets(app)
  }
  const [first, second, ...rest] = cloud.receivedBy(LIST)
  expect(rest).toEqual([])
  expect(first?.headers.get('x-dravio-install')).toBe(key)
  // The second pull builds on the first: it names the last change it knows and the tag of the last
  // answer.
  expect(second?.query.get('since')).toBe(cloud.support.tickets[0]?.updatedAt)
  expect(second?.headers.get('if-none-match')).toMatch(/^"\d+"$/)
})

test('a report is closed, and opened again', async () => {
  const { support } = phone.core
  const number = (await submit()).number!
  await support.setDone(number, true)
  expect(page(number)).toMatchObject({ isDone: true, canReopen: true, canReply: false })
  await support.setDone(number, false)
  expect(page(number)).toMatchObject({ status: { label: 'Dikerjakan' }, canReply: true })
})

test('the technical facts go as they were shown, and hold nothing about people', async () => {
  const { app, core, cloud } = phone
  app.errorLog.record(new Error('Kamar "Budi Santoso" 0812-3456-7890'), 'gate book')
  const { info } = await core.support.reportForm('help', 'id-ID')
  expect(info).toMatchObject({
    app: 'com.dravio.kos',
    locale: 'id-ID',
    lastScreen: 'help',
    model: 'SM-A155F',
    errors: [{ source: 'gate-book', message: 'Error: Kamar "…" <angka>' }],
  })
  // What the form hands back is filtered once more: the added `tenants` does not reach the cloud,
  // and the rest arrives as it was shown.
  await submit(0, { info: { ...info, tenants: ['Budi'] } })
  expect(cloud.receivedBy(TICKETS)[0]?.body.diag).toEqual(info)
})

test('before anybody has signed in a problem can be reported, too', async () => {
  phone.app.setUser(undefined)
  await submit()
  expect(phone.cloud.support.tickets).toMatchObject([{ reporterUserId: null }])
  expect(() => phone.core.support.reportList()).toThrow('Silakan login')
})

test('a report from a phone without a store goes with the next network', async () => {
  const { core, app } = await emptyApp({ network: phone.cloud.network })
  const online = phone.cloud.fail('*', { breaks: 'before' }, { times: 99 })
  expect(await core.support.submitReport(report, [picture])).toMatchObject({ number: null })
  online()
  await refreshSupport(app, true)
  expect(phone.cloud.support.pictures.size).toBe(1)
})

test('the sample store takes no report that nobody would get', async () => {
  const sample = (await phone.core.app.enterDemo()) as TestApp['app']
  const { supportApi } = await import('./api')
  // It must reject, because a result with `number: null` would promise that the report goes later.
  await expect(supportApi.submitReport(sample, report, [])).rejects.toThrow('Kos Contoh')
})
