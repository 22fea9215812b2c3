/*
 * Puts a failing rule ahead of a working one and changes a setting, to see that the change stands,
 * the second rule runs and the error is logged.
 */
import { expect, onTestFinished, test } from 'vitest'
import { testStore } from '../../test/store'
import { changeRules } from './change-rules'
import { changeSetting, readSettingObject } from './settings'

test('a rule that fails is told in the error log, and neither the change nor other rules are held up', async () => {
  const { app, db } = await testStore()
  const seen: string[] = []
  const broken = () => {
    throw new Error('broken')
  }
  const next = (_: unknown, tables: ReadonlySet<string>) => seen.push(...tables)
  for (const rule of [broken, next]) changeRules.add(rule)
  // The set of rules is shared by the whole module, so both are taken out even when an expectation
  // fails.
  onTestFinished(() => {
    for (const rule of [broken, next]) changeRules.delete(rule)
  })
  changeSetting(db, 'kos', { graceDays: 3 })
  expect(readSettingObject(db, 'kos')).toMatchObject({ graceDays: 3 })
  expect(seen).toContain('settings')
  expect(app.errorLog.recentSnapshot()).toMatchObject([{ source: 'rule' }])
})
