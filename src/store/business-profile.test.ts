/*
 * Drives the profile form and the discount limit through the store's business calls, then compares
 * the database row, its version and the last audit row. Refused input and missing rights must
 * leave the profile as it was. The last test follows a profile change into the locations that
 * share its name or address.
 */
import { expect, test } from 'vitest'
import {
  activityLog,
  addLocation,
  addStaff,
  signInAs,
  type TestApp,
  testStore,
} from '../../test/store'
import { findRow, updateRow } from '../db/rows'
import type { ProfileForm } from './business-profile'
import { resolveCurrentLocationId } from './locations'

const profile = ({ db }: TestApp) => db.selectOne('SELECT * FROM business_profile')!
const lastAudit = (store: TestApp) => activityLog(store).at(-1)!

/**
 * Gives the outcome as text, so that a table can hold successes and refusals alike. It doesn't
 * await: a promise that rejects later would still count as saved.
 */
const attempt = (act: () => unknown) => {
  try {
    act()
    return 'saved'
  } catch (error) {
    return String(error)
  }
}

test('the form shows the profile and saves what it shows, no more', async () => {
  const store = await testStore()
  const before = profile(store)
  const { form } = store.core.business.profile()
  // A tax rate of zero is shown as an empty field, while the discount limit of 1000 basis points
  // is shown as 10.
  expect(form).toMatchObject({ name: 'Kos Melati', taxPercent: '', discountPercent: '10' })

  store.core.business.saveProfile({
    ...form,
    name: ' Kos Mawar ',
    address: ' ',
    receiptFooter: '',
    taxPercent: '11,25',
    taxInclusive: false,
    roundingUnit: 500,
  })
  // The values as columns hold them: a blank address becomes null, 11,25 percent becomes 1125
  // basis points and false becomes 0. The footer is an empty text and not null, because the
  // profile had one before.
  const written = {
    name: 'Kos Mawar',
    address: null,
    phone: null,
    tax_rate_bps: 1125,
    tax_inclusive: 0,
    rounding_unit: 500,
    receipt_footer: '',
    allow_negative_stock: 1,
    max_cashier_discount_bps: 1000,
  }
  expect(profile(store)).toEqual({
    ...before,
    ...written,
    updated_at: expect.any(String),
    version: 2,
  })
  const { form: saved } = store.core.business.profile()
  expect(saved.taxPercent).toBe('11,25')
  // Saving the form just as it was read changes no column, so the version stays at 2 and no audit
  // row is added.
  store.core.business.saveProfile(saved)
  expect(profile(store).version).toBe(2)
  // The form shows a null footer as an empty text too. Saving that must leave null in place, or an
  // untouched form would count as a change.
  store.db.execute('UPDATE business_profile SET receipt_footer = NULL')
  store.core.business.saveProfile(saved)
  expect(profile(store)).toMatchObject({ version: 2, receipt_footer: null })
  // Neither later save wrote an audit row, so the last one still tells of the first save.
  const { action, entity_id, before: from, after } = lastAudit(store)
  expect([action, entity_id]).toEqual(['UPDATE', before.id])
  expect(from).toEqual(before)
  // The audit row keeps the changes as they were passed in, with booleans where the columns have 0
  // and 1.
  expect(after).toEqual({
    ...written,
    tax_inclusive: false,
    allow_negative_stock: true,
  })
})

// The limits are tried from both sides: 100 percent is accepted, 100,01 is not, and rounding ends
// at 1000. An empty discount is accepted here, though the separate limit call refuses it.
test.each([
  [{ taxPercent: '11.5' }, 'saved'],
  [{ taxPercent: '100', discountPercent: '' }, 'saved'],
  [{ taxPercent: '100,01' }, 'INVALID: Tarif pajak tidak valid'],
  [{ taxPercent: 'sebelas' }, 'INVALID: Tarif pajak tidak valid'],
  [{ discountPercent: '-1' }, 'INVALID: Batas diskon kasir tidak valid'],
  [{ roundingUnit: 1001 }, 'INVALID: Pembulatan tidak valid'],
  [{ name: ' ' }, 'VALIDATION: Nama usaha wajib diisi'], // as at set-up
])('a profile with %o: %s', async (typed, outcome) => {
  const store = await testStore()
  const before = profile(store)
  const { form } = store.core.business.profile()
  expect(attempt(() => store.core.business.saveProfile({ ...form, ...typed }))).toBe(outcome)
  if (outcome !== 'saved') expect(profile(store)).toEqual(before)
})

test('the discount limit is saved alone, from 0 to 100 percent', async () => {
  const store = await testStore()
  const before = profile(store)
  const limit = (percent: string) =>
    attempt(() => store.core.business.saveDiscountLimit(percent)) === 'saved'
      ? profile(store).max_cashier_discount_bps
      : 'refused'
  // A refused value writes nothing, and 12,5 comes last because the checks below expect its 1250
  // to remain.
  expect(['100', '0', '101', '-1', '', 'x', '12,5'].map(limit)).toEqual([
    10_000,
    0,
    'refused',
    'refused',
    'refused',
    'refused',
    1250,
  ])
  expect((await store.core.business.payments()).discountPercent).toBe('12,5')
  const { updated_at, version } = profile(store)
  expect(profile(store)).toEqual({ ...before, max_cashier_discount_bps: 1250, updated_at, version })
})

test('staff without the right change neither profile nor payment settings', async () => {
  const store = await testStore()
  const { business: core } = store.core
  // Read while the owner is still signed in, since a cashier is refused the form itself.
  const { form } = core.profile()
  signInAs(store, addStaff(store, 'CASHIER'))
  const refused = 'FORBIDDEN: Anda tidak memiliki akses untuk tindakan ini'
  expect((await core.payments()).mayChange).toBe(false)
  expect(attempt(core.profile)).toBe(refused)
  expect(attempt(() => core.saveProfile(form))).toBe(refused)
  expect(attempt(() => core.saveDiscountLimit('50'))).toBe(refused)
  expect(attempt(() => core.offerMethod('CARD', true))).toBe(refused)
  // This call answers with a promise, so its refusal is awaited here instead of going through the
  // helper above.
  await expect(core.saveQrisPicture(new Uint8Array(1))).rejects.toThrow('tidak memiliki akses')
})

test('a building at the address of the business moves with it, and the only one is renamed, too', async () => {
  const store = await testStore()
  const save = (changes: Partial<ProfileForm>) =>
    store.core.business.saveProfile({ ...store.core.business.profile().form, ...changes })
  const house = resolveCurrentLocationId(store.db)
  const shown = (id = house) => {
    const { name, address } = findRow(store.db, 'locations', id)!
    return [name, address]
  }
  // Only a building whose name equals the old business name is renamed, so the two are made equal
  // first.
  updateRow(store.db, 'locations', { name: 'Kos Melati' }, 'id = ?', [house])
  save({ name: 'Kos Mawar', address: 'Jl. Melati 5' })
  expect(shown()).toEqual(['Kos Mawar', null])
  // Two houses of one owner keep the names by which people know them.
  const [same, other] = ['Jl. Melati 5', 'Jl. Dago 1'].map((address) =>
    addLocation(store, { address }),
  )
  // With more than one building names stay put, even that of the house that matched. The address
  // still moves, but only where it equals the old one: Jl. Melati 5 becomes Jl. Melati 7, and Jl.
  // Dago 1 stays.
  save({ name: 'Kos Keluarga Wijaya', address: 'Jl. Melati 7' })
  expect([shown(), shown(same), shown(other)]).toEqual([
    ['Kos Mawar', null],
    ['Cabang', 'Jl. Melati 7'],
    ['Cabang', 'Jl. Dago 1'],
  ])
})
