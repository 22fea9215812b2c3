/*
 * Checks how chat texts read once their places are filled, above all when the link, the account or
 * the rest is missing. Each test starts on a new test app; the first two take wording from
 * `billingWaTemplate`, or type a layout that an owner could write, and run it through
 * `fillWaTemplate`. The last two go through stored settings instead, as far as the welcome text,
 * the tenant's link and the account line.
 */
import { beforeEach, expect, test } from 'vitest'
import { addLease, addRoom } from '../../../test/rooms'
import { type TestApp, testStore } from '../../../test/store'
import { changeSetting, writeSetting } from '../../store/settings'
import { paymentAccountText } from '../billing/invoice-texts'
import { insertLeaseOccupant } from '../leases/lease-occupants'
import { welcomeWaText } from '../leases/welcome-text'
import { loadKosLease } from '../tenancies/lease-records'
import { leaseTenantLink } from './tenant-link'
import { billingWaTemplate, fillWaTemplate } from './wa-templates'

let app: TestApp

beforeEach(async () => {
  app = await testStore()
})

test('the sentence with the link goes when there is none', () => {
  const values = { nama: 'Sari', kamar: 'A1', sisa: 'Rp50.000', tautan: null }
  const fill = (key: 'receipt' | 'bill') =>
    fillWaTemplate(billingWaTemplate(app.db, key), values).split('\n').at(-1)
  expect(fill('receipt')).toMatch(/Sisa tagihan Rp50\.000\. Kuitansi\.$/)
  // `{rekening}` isn't among the values, so its place stays; only a value of `-` would take the
  // sentence away.
  expect(fill('bill')).toBe('Bayar ke {rekening}. Rincian dan kirim bukti.')
  expect(fillWaTemplate('Halo {nama}\n\n{tautan}\nRincian: {tautan}', values)).toBe(
    'Halo Sari\nRincian.',
  )
  // Values go in by a single pass with a function, so `{kamar}` inside the name isn't filled and
  // `$&` has no special meaning. `sisa` is left out here rather than null, which keeps its place
  // standing.
  const link = { nama: 'Sari {kamar} $&', kamar: 'A1', tautan: 'https://kos.test/c/x' }
  expect(fillWaTemplate('{nama}:\n\n{tautan} {sisa}', link)).toBe(
    'Sari {kamar} $&:\n\nhttps://kos.test/c/x {sisa}',
  )
})

test('the sentence with the account goes while none is set', () => {
  const values = { total: 'Rp1', jatuh_tempo: '5 Mar', rekening: paymentAccountText(app.db) }
  const fill = (key: 'bill' | 'reminderDue', link: string | null) =>
    fillWaTemplate(billingWaTemplate(app.db, key), { ...values, tautan: link })
  const link = 'https://kos.test/c/x'
  expect(fill('bill', link)).toMatch(
    /\nTotal Rp1, jatuh tempo 5 Mar\.\nRincian dan kirim bukti: https:\S+$/,
  )
  // The words before the colon don't mention the link, so they stay and the colon turns into a
  // full stop.
  expect(fill('bill', null)).toMatch(/5 Mar\.\nRincian dan kirim bukti\.$/)
  expect(fill('reminderDue', null)).toMatch(/sebesar \{sisa\}\. Rincian\.$/)
  // In the owner's own words it may be the only one, or say what is to be paid as well.
  const values2 = { ...values, total: 'Rp1.000.000' }
  expect(
    fillWaTemplate(
      'Pagi kak. Tagihan {total}, transfer ke {rekening} ya. Rincian: {tautan}',
      values2,
    ),
  ).toBe('Pagi kak. Tagihan Rp1.000.000, transfer ke ya. Rincian.')
  // The place on its own line is first drawn up to "Transfer ke:", so that both go together. The
  // first line has `{total}` before its colon and is therefore kept.
  const headed =
    'Tagihan {total}, transfer ke rekening: {rekening}\nTransfer ke:\n{rekening}\nMakasih'
  expect(fillWaTemplate(headed, values)).toBe('Tagihan Rp1, transfer ke rekening.\nMakasih')
  // Dropping the only sentence would leave an empty message, so just the place goes.
  expect(fillWaTemplate('Kak, jangan lupa bayar ya: {rekening}', values)).toBe(
    'Kak, jangan lupa bayar ya.',
  )
  const own = 'Halo kak, transfer {total} ke {rekening} ya, sebelum {jatuh_tempo}. {tautan}'
  expect(fillWaTemplate(own, values)).toBe('Halo kak, transfer Rp1 ke ya, sebelum 5 Mar.')
})

test('a new tenant is welcomed in the words of the owner, with the link to their page', () => {
  const leaseId = addLease(app, addRoom(app, { code: 'A1' }))
  const { customer_id: customerId } = loadKosLease(app.db, leaseId)
  insertLeaseOccupant(app.db, { leaseId, customerId, role: 'PENANGGUNG', fromOn: '2026-03-05' })
  const text = () => welcomeWaText(app.app.store(), leaseId)
  // A blank text counts as none, and the app's own wording is used.
  changeSetting(app.db, 'kos', { waTexts: { welcome: '  ' } })
  // Nobody is sent looking for a link that isn't there.
  expect(text()).toBe('Selamat datang di kos kami, Sari Wijaya. Kamar A1.')

  // Both slashes at the end are cut off before `/c/` and the code follow.
  writeSetting(app.db, 'serviceOrders.track', { baseUrl: 'https://kos.test//' })
  const link = leaseTenantLink(app.app.store(), leaseId)
  expect(link).toMatch(/^https:\/\/kos\.test\/c\/[\w-]{16}$/)
  expect(text().endsWith(`ada di tautan pribadi ini: ${link}`)).toBe(true)
  changeSetting(app.db, 'kos', { waTexts: { welcome: 'Halo {nama}!' } })
  expect(text()).toBe('Halo Sari Wijaya!')
  // No occupant is found for this lease, hence no code and no link.
  expect(leaseTenantLink(app.app.store(), 'nobody')).toBeNull()
})

test.each([
  [
    { bank: 'Bank Satu', account: '123', holder: 'Sari', qris: 'QRIS di pos' },
    'Bank Satu 123 a.n. Sari · QRIS di pos',
  ],
  [{ holder: 'Sari' }, '-'],
  [{ qris: 'QRIS di pos' }, 'QRIS di pos'],
])('tenants pay to %j as "%s"', (payInfo, text) => {
  changeSetting(app.db, 'kos', { payInfo })
  expect(paymentAccountText(app.db)).toBe(text)
})
