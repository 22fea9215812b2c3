/*
 * Spoils the sample house one column at a time and opens three pages over the damage. Each trial
 * runs in a transaction that ends by throwing, so the next column starts from sound data. Failures
 * are collected instead of thrown, so that one run names every page and column that broke.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type TestApp, testStore } from '../../test/store'
import { setAppClock } from '../db/clock'
import type { BindValue, Column } from '../db/table'
import { seedSampleKos } from '../kos/home/sample-kos'
import { syncedTables } from '../sync/synced-tables'

let app: TestApp

beforeAll(async () => {
  app = await testStore()
  setAppClock(() => new Date('2027-03-20T03:00:00Z'))
  app.db.transaction(() => seedSampleKos(app.app.store()))
})
// The clock is shared by whatever runs in this process, so it is put back.
afterAll(() => setAppClock(undefined))

const isDated = ({ holds }: Column) => holds === 'DAY' || holds === 'TIME'
const isNumber = ({ type, holds }: Column) => type === 'INTEGER' && !holds

// As they come with a copy of the data, or from a version that took over everything.
test.each<[string, (column: Column) => boolean, BindValue]>([
  ['no day', isDated, '2027-02-30'],
  ['no time', isDated, 'kemarin'],
  ['a number for a day', isDated, 5],
  ['a text for a number', isNumber, 'dua'],
  ['a number beyond counting', isNumber, 2n ** 60n],
  ['nothing', (column) => !column.notNull && (isDated(column) || isNumber(column)), null],
])('the house goes on with %s in a row', (_name, isHit, damage) => {
  const { core, db } = app
  const failures: string[] = []
  let damaged = 0
  for (const [table, { columns }] of syncedTables()) {
    for (const [column, kind] of columns) {
      if (!isHit(kind) || column === 'deleted_at') continue
      // The function throws itself as the mark for rolling back.
      const undone = () =>
        db.transaction(() => {
          db.execute(`UPDATE "${table}" SET "${column}" = ?`, [damage])
          // An empty table proves nothing, so it is left before it counts as damaged.
          if (db.selectOne('SELECT changes() AS rows')?.rows === 0) throw undone
          damaged++
          const opened = {
            home: () => expect(core.kosHome.view().house?.menu.length).toBeGreaterThan(0),
            bills: () => core.bills.list('2027-03'),
            'guard post': () => core.gatePost.view(),
          }
          for (const [page, open] of Object.entries(opened)) {
            try {
              open()
            } catch (error) {
              failures.push(`${page} with ${table}.${column}: ${error}`)
            }
          }
          throw undone
        })
      // Also holds where the database itself refuses the value; such a column is not counted
      // either.
      expect(undone).toThrow()
    }
  }
  expect(failures).toEqual([])
  // Without this the test would pass even if no value had ever got into a row.
  expect(damaged).toBeGreaterThan(20)
})
