/*
 * Runs mergeRows and withAllEntries on plain row objects, with no database. The tables at the top
 * go through `merge`, which wraps one value per side in a one-column row and gives back the merged
 * column. The tests after them pass whole rows, some with several earlier versions or with
 * `updated_at`, where times and groups of columns decide.
 */
import { expect, test } from 'vitest'
import type { ContractTableName } from '../db/schema/tables'
import { mergeRows, withAllEntries } from './merge-rows'

type Column = [name: string, before: unknown, here: unknown, sent: unknown, merged: unknown]

/** Of a room unless the column says another table; lists and objects are stored as text. */
function merge([name, ...values]: Column, sentIsLater: boolean) {
  const [table, column] = name.includes('.') ? name.split('.') : ['kos_units', name]
  // `typeof null` is 'object' too, so without the check of `value` a null would be stored as the
  // text "null".
  const [before, here, sent] = values.map((value) => ({
    [column!]: typeof value === 'object' && value ? JSON.stringify(value) : value,
  })) as [Record<string, string>, Record<string, string>, Record<string, string>]
  // With one earlier version and no `updated_at`, a choice between two changes looks up
  // `isSince[1]`, finds nothing and falls back on `sentIsLater`.
  const merged = mergeRows(table as ContractTableName, {
    here,
    sent,
    sentIsLater,
    before: [before],
  })[column!]
  return column!.endsWith('_json') && merged ? JSON.parse(String(merged)) : merged
}

// One photo list goes entry by entry: a was dropped by the sender, c was added here and d there,
// which leaves b, c and d. In the settings, `late` is missing from what was sent and unchanged
// here, so it counts as removed.
test.each<Column>([
  ['code', 'A1', 'A2', 'A1', 'A2'],
  ['code', 'A1', 'A1', 'A2', 'A2'],
  ['code', null, 'A1', null, 'A1'],
  ['photo_ids_json', ['a', 'b'], ['a', 'b', 'c'], ['b', 'd'], ['b', 'c', 'd']],
  ['photo_ids_json', null, ['a'], ['b'], ['a', 'b']],
  ['prices_json', { 1: 10 }, { 1: 10, 3: 25 }, { 1: 12 }, { 1: 12, 3: 25 }],
  ['status', 'TERISI', 'PERBAIKAN', 'AKAN_KOSONG', 'PERBAIKAN'], // a person's word
  ['status', 'TERISI', 'KOSONG', 'NONAKTIF', 'NONAKTIF'],
  [
    'settings.value_json',
    { buildings: { l1: { rules: { gate: '21.00', pets: false }, guest: { free: 1 } } }, late: 1 },
    { buildings: { l1: { rules: { gate: '22.00', pets: false }, guest: { free: 1 } } }, late: 1 },
    { buildings: { l1: { rules: { gate: '21.00', pets: true }, guest: { free: 2 } } } },
    { buildings: { l1: { rules: { gate: '22.00', pets: true }, guest: { free: 2 } } } },
  ],
])('%s: of %j became %j here and %j there, so it is %j', (...column) => {
  // mergeLists puts the entries of the later side first, so the order differs between the two runs
  // while the entries don't.
  const sorted = (value: unknown) => (Array.isArray(value) ? [...value].sort() : value)
  for (const isLater of [true, false]) expect(sorted(merge(column, isLater))).toEqual(column[4])
})

// Merged key by key, the last case would give bank BRI with account 2, which neither phone had.
// `payInfo` has no layer of its own, so it is taken whole.
test.each<[string, ...unknown[]]>([
  ['code', 'A1', 'A2', 'A3'],
  // A price belongs to its way of charging, and an account to its bank.
  ['electricity_json', { mode: 'TOKEN' }, { mode: 'SUBMETER', price: 1 }, { mode: 'TERMASUK' }],
  [
    'settings.value_json',
    { payInfo: { bank: 'BCA', account: '1' } },
    { payInfo: { bank: 'BCA', account: '2' } },
    { payInfo: { bank: 'BRI', account: '1' } },
  ],
])('%s: of what both changed, the later stands', (name, before, here, sent) => {
  expect(merge([name, before, here, sent, undefined], true)).toEqual(sent)
  expect(merge([name, before, here, sent, undefined], false)).toEqual(here)
})

test('what belongs together comes from one phone', () => {
  const at = (region_name: string, city_name: string) => ({ region_name, city_name })
  const [here, sent] = [at('Jawa Barat', 'Cimahi'), at('DKI Jakarta', 'Jakarta Selatan')]
  const before = [at('Jawa Barat', 'Bandung')]
  // Column by column this would put Cimahi in DKI Jakarta: only the sender changed the region, but
  // both changed the city. The match is partial because the merged row also gets null for the
  // other columns of the group.
  expect(mergeRows('locations', { here, sent, before, sentIsLater: false })).toMatchObject(here)
})

test('what is as in any version that the cloud had was not set by the other phone', () => {
  const versions = ['1', '2', '3'].map((code) => ({ code }))
  const merged = (sent: string) =>
    mergeRows('kos_units', {
      here: { code: '4' },
      sent: { code: sent },
      before: versions,
      sentIsLater: true,
    }).code
  // 5 is in none of the three versions, so it is a change by the sender, and the later one.
  expect(['1', '2', '3', '5'].map(merged)).toEqual(['4', '4', '4', '5'])
})

test.each([
  ['2', '03', '3'],
  ['2', '01', '2'],
  ['4', '03', '4'],
])('%s here since the 2nd meets 3 of the %s, while the row is later here: it is %s', (...row) => {
  const [code, day, merged] = row
  // A 2 here has stood since the second version, so what was sent is compared with the 2nd and not
  // with the 4th: the 03 wins, the 01 loses. A 4 is in neither version, so it counts as set with
  // the row's last change, and `sentIsLater` decides.
  const before = ['1', '2'].map((one) => ({ code: one, updated_at: `2027-01-0${one}` }))
  const sent = { code: '3', updated_at: `2027-01-${day}` }
  const here = { code, updated_at: '2027-01-04' }
  expect(mergeRows('kos_units', { here, sent, before, sentIsLater: false }).code).toBe(merged)
})

test.each([
  ['PERBAIKAN', 'AKAN_KOSONG', '04'],
  ['KOSONG', 'PERBAIKAN', '02'],
])('a room that is %s here since the 3rd and %s there is under repair', (status, other, day) => {
  const before = ['TERISI', status].map((one, index) => ({
    status: one,
    updated_at: `2027-01-0${index + 1}`,
  }))
  const here = { status, updated_at: '2027-01-03' }
  const sent = { status: other, updated_at: `2027-01-${day}` }
  // By time alone both cases would go the other way: AKAN_KOSONG of the 4th is later than the
  // repair, and the repair of the 2nd is no later than KOSONG. A status set by hand overrides both
  // `sentIsLater` and `isSince`.
  const versions = { here, sent, before, sentIsLater: day > '03' }
  expect(mergeRows('kos_units', versions).status).toBe('PERBAIKAN')
})

test('a fee that was waived once is listed once, however another application writes it', () => {
  const bill = (...waived: object[]) => ({ late_fee_waived_json: JSON.stringify(waived) })
  const [one, other] = [
    { amount: 5, at: '1' },
    { amount: 5, at: '2' },
  ]
  const standing = bill({ at: '1', amount: 5 })
  // The same keys in another order make the same entry, so nothing is missing and the standing row
  // itself comes back.
  expect(withAllEntries('bill_invoices', standing, bill(one))).toBe(standing)
  expect(withAllEntries('bill_invoices', bill(one), bill(one, other))).toEqual(bill(one, other))
  expect(withAllEntries('bill_invoices', bill(one), { late_fee_waived_json: null })).toEqual(
    bill(one),
  )
})

test('a damaged text takes the place of nothing that can be read', () => {
  const [damaged, sound] = [{ meter_json: '{"token' }, { meter_json: '{"token_no":"1"}' }]
  // Even when the damaged row is the later one, the result must be the sound row itself, not a
  // copy.
  for (const sentIsLater of [true, false]) {
    const rows = { sentIsLater, before: [{ meter_json: null }] }
    expect(mergeRows('kos_units', { ...rows, here: sound, sent: damaged })).toBe(sound)
    expect(mergeRows('kos_units', { ...rows, here: damaged, sent: sound })).toBe(sound)
  }
})
