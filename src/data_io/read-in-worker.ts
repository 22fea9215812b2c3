import { wrap } from 'comlink'
import { readSheetFile } from './import-reader'
import type { ImportSheet } from './import-sheet'

/** Reads a picked spreadsheet on a thread of its own, which ends with the answer. */
export async function readImportFile(file: File, headerRows = 1): Promise<ImportSheet> {
  if (typeof Worker === 'undefined') return readSheetFile(file, headerRows)
  const worker = new Worker(new URL('./import-reader.worker.ts', import.meta.url), {
    type: 'module',
  })
  const failure = new Promise<never>((_, reject) => {
    worker.onerror = ({ message }) =>
      reject(new Error(message || 'The import reader did not start'))
  })
  try {
    return await Promise.race([wrap<typeof readSheetFile>(worker)(file, headerRows), failure])
  } finally {
    worker.terminate()
  }
}
