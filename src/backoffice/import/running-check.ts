import type { ImportSheet } from '../../data_io/import-sheet'
import { newId } from '../../db/ids'
import type { UserSession } from '../../store/session'
import type { StoreService } from '../../store/store-service'
import { AppError } from '../../values/app-error'
import type { ImportKind } from './import-kinds'
import { prepareImport } from './import-planner'
import type { ImportRowResult } from './import-row'

const ROWS_AT_ONCE = 200

interface RunningCheck extends ReturnType<typeof prepareImport> {
  id: string
  sheet: ImportSheet
  next: number
}

/** A new one takes the place of the last. */
const running = new WeakMap<UserSession, RunningCheck>()

/** Rows are checked in portions, between which the app answers taps. Nothing is written. */
export function startImportCheck(store: StoreService, kind: ImportKind, sheet: ImportSheet) {
  const id = newId()
  const prepared = prepareImport(store, kind, sheet)
  running.set(store.session, { id, sheet, next: 0, ...prepared })
  return { id, messages: prepared.messages }
}

/** Gives the next rows. With the last of them the check ends. */
export function checkNextRows({ session }: StoreService, id: string): ImportRowResult[] {
  const check = running.get(session)
  if (check?.id !== id) throw new AppError('INVALID', 'Pemeriksaan file terhenti. Pilih file lagi.')
  const rows = check.sheet.rows.slice(check.next, check.next + ROWS_AT_ONCE)
  check.next += rows.length
  if (check.next === check.sheet.rows.length) running.delete(session)
  return rows.map((row) => {
    const { write, ...result } = check.check(row)
    return result
  })
}
