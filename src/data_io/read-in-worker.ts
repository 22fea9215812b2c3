import { transfer, wrap } from 'comlink'
import type { PickedFile } from '../platform/pickers'
import { readImportSheet } from './import-reader'
import type { ImportSheet } from './import-sheet'

/**
 * Reads a picked spreadsheet on a thread of its own, which ends with the answer. The content moves
 * there: in a browser it is empty afterwards.
 */
export async function readImportFile(
  { name, content }: PickedFile,
  headerRows = 1,
): Promise<ImportSheet> {
  if (typeof Worker === 'undefined') return readImportSheet(content, name, headerRows)
  const worker = new Worker(new URL('./import-reader.worker.ts', import.meta.url), {
    type: 'module',
  })
  const failure = new Promise<never>((_, reject) => {
    worker.onerror = ({ message }) =>
      reject(new Error(message || 'The import reader did not start'))
  })
  try {
    const read = wrap<typeof readImportSheet>(worker)
    const moved = transfer(content, [content.buffer as ArrayBuffer])
    return await Promise.race([read(moved, name, headerRows), failure])
  } finally {
    worker.terminate()
  }
}
