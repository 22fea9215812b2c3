/** A column that an import knows. */
export interface ImportColumn<Key extends string = string> {
  key: Key
  /** Other headers under which people keep the same. */
  aliases: readonly string[]
}

/** "No. HP (WA)*" → "no_hp": the form in which headers are compared. */
export const normalizeHeaderKey = (header: string) =>
  header
    .toLowerCase()
    .replace(/\([^)]*\)|\*/g, '')
    .trim()
    .replace(/[\s\-./_]+/g, '_')
    .replace(/^_|_$/g, '')
