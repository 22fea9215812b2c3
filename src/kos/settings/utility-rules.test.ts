import { expect, test } from 'vitest'
import { testStore } from '../../../test/store'
import { newRow } from '../../db/ids'
import { insertRow } from '../../db/rows'
import { currentLocationId } from '../../store/locations'
import { writeSetting } from '../../store/settings'
import {
  type UtilityRule,
  unitUtilityRule,
  utilityRuleJson,
  utilityRuleText,
} from './utility-rules'

test('a room follows its own rule, then its type, then its building', async () => {
  const { db } = await testStore()
  const location_id = currentLocationId(db) as string
  const type = { ...newRow(), name: 'Deluxe', water_json: '{"mode":"METERAN"}' }
  insertRow(db, 'kos_unit_types', type)
  const room = { location_id, type_id: type.id, electricity_json: null, water_json: null }
  const rules = (own = {}) => [
    unitUtilityRule(db, { ...room, ...own }, 'electricity'),
    unitUtilityRule(db, { ...room, ...own }, 'water'),
  ]

  expect(rules()).toEqual([{ mode: 'TOKEN' }, { mode: 'METERAN' }])
  expect(rules({ type_id: 'deleted elsewhere' })).toEqual(rules({ type_id: null }))
  expect(rules({ type_id: null })).toEqual([{ mode: 'TOKEN' }, { mode: 'TERMASUK' }])
  writeSetting(db, 'kos', { buildings: { [location_id]: { electricity: 'SUBMETER' } } })
  const own = { water_json: '{"mode":"TETAP","amount_idr":50000}' }
  expect(rules(own)).toEqual([{ mode: 'SUBMETER' }, { mode: 'TETAP', amount_idr: 50_000 }])
  expect(rules({ water_json: '{damaged' })[1]).toEqual({ mode: 'METERAN' })
})

test.each<[UtilityRule | null, UtilityRule | null]>([
  [null, null],
  [{ mode: 'TERMASUK', fixed_idr: 5 }, { mode: 'TERMASUK' }],
  [
    { mode: 'TOKEN', meter_no: '5512', fixed_idr: 5 },
    { mode: 'TOKEN', meter_no: '5512' },
  ],
  [{ mode: 'SUBMETER' }, { mode: 'SUBMETER', price_per_kwh_idr: 0, fixed_idr: 0 }],
  [{ mode: 'TETAP' }, { mode: 'TETAP', amount_idr: 0, per: 'UNIT' }],
  [
    { mode: 'TETAP', amount_idr: 50_000, per: 'PERSON', price_per_m3_idr: 9 },
    { mode: 'TETAP', amount_idr: 50_000, per: 'PERSON' },
  ],
  [
    { mode: 'METERAN', price_per_m3_idr: 3500, fixed_idr: 10_000, amount_idr: 9 },
    { mode: 'METERAN', price_per_m3_idr: 3500, fixed_idr: 10_000 },
  ],
  // Of a newer version.
  [
    { mode: 'SURYA', fixed_idr: 5 },
    { mode: 'SURYA', fixed_idr: 5 },
  ],
])('%o is stored with what its mode uses', (rule, stored) => {
  expect(JSON.parse(utilityRuleJson(rule) ?? 'null')).toEqual(stored)
})

test.each<['electricity' | 'water', UtilityRule, string]>([
  ['electricity', {}, 'Listrik termasuk sewa'],
  ['electricity', { mode: 'SUBMETER' }, 'Listrik dihitung per kWh (meteran kamar)'],
  [
    'electricity',
    { mode: 'SUBMETER', price_per_kwh_idr: 1500 },
    'Listrik dihitung per kWh (meteran kamar), Rp1.500/kWh',
  ],
  ['water', {}, 'Air termasuk sewa'],
  [
    'water',
    { mode: 'TETAP', amount_idr: 50_000, per: 'PERSON' },
    'Air biaya tetap per bulan, Rp50.000 per orang',
  ],
  [
    'water',
    { mode: 'METERAN', price_per_m3_idr: 3500 },
    'Air dihitung per m³ (meteran kamar), Rp3.500/m³',
  ],
  ['water', { mode: 'SURYA' }, 'SURYA'],
])('%s %o reads "%s"', (utility, rule, text) => {
  expect(utilityRuleText(utility, rule)).toBe(text)
})
