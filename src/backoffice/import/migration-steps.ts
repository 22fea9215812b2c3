/*
 * Describes the move from another program as three imports in a fixed order, and remembers in the
 * local meta store how many rows the last import of each step had. migrationSteps reads these
 * counts for display, and finishMigrationStep replaces the count of one step.
 */
import type { LocalDb } from '../../db/local-db'
import type { StoreService } from '../../store/store-service'
import { readJsonObject } from '../../values/json'
import { type ImportTask, importKinds } from './import-kinds'

/**
 * The keys are also the names under which the counts are stored: renaming one loses the progress
 * of that step.
 */
const steps = [
  {
    key: 'products',
    title: '1. Produk',
    description: 'Nama, harga jual, stok, SKU atau barcode.',
    task: { kind: 'products', receivablesOnly: false },
    noun: 'produk',
  },
  {
    key: 'customers',
    title: '2. Pelanggan',
    description: 'Nama dan nomor HP, juga alamat, tanggal lahir, poin, dan saldo bila ada.',
    task: { kind: 'customers', receivablesOnly: false },
    noun: 'pelanggan',
  },
  {
    key: 'receivables',
    title: '3. Saldo piutang (tidak wajib)',
    description:
      'Nama, nomor HP, dan sisa piutang tiap pelanggan. Impor ulang tidak membuat piutang kedua.',
    task: { kind: 'customers', receivablesOnly: true },
    noun: 'saldo piutang',
  },
] as const satisfies readonly { task: ImportTask; [text: string]: unknown }[]

export type MigrationStepKey = (typeof steps)[number]['key']

const KEY = 'import_migration'

/** How many rows the last import of each step had. */
const rowsOfSteps = (db: LocalDb) => readJsonObject(db.readMeta(KEY), KEY)

/** The way from another program to this one, and how far the store has come. */
export function migrationSteps(store: StoreService) {
  const done = rowsOfSteps(store.db)
  return steps.map(({ noun, ...step }) => {
    // A step without a stored whole number has no doneText, while a stored 0 still counts as done.
    const rows = done[step.key]
    return {
      ...step,
      mayImport: store.hasPermission(importKinds[step.task.kind].permission),
      doneText: Number.isInteger(rows) ? `Sudah diimpor: ${rows} ${noun}.` : undefined,
    }
  })
}

/**
 * The counts of the other steps are kept. For the same step the new one replaces the old: 120 rows
 * and then 30 show as 30.
 */
export function finishMigrationStep({ db }: StoreService, key: MigrationStepKey, rows: number) {
  db.writeMeta(KEY, JSON.stringify({ ...rowsOfSteps(db), [key]: rows }))
}
