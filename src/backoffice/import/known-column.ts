import type { ImportColumn } from '../../data_io/import-columns'

export interface KnownColumn<Key extends string = string> extends ImportColumn<Key> {
  /** What screens call it. */
  label: string
  /** Headers of other programs. A file of the app's own never uses them. */
  otherPrograms: readonly string[]
  required?: boolean
  formatHint: string
  example: string
  note?: string
  /** Templates keep it as text: a spreadsheet program would take away zeros or digits. */
  isText?: boolean
}

/** "name, nama_pelanggan" → its single names */
export const names = (list: string) => list.split(', ')
