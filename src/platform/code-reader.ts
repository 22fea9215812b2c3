import { type Remote, transfer, wrap } from 'comlink'
import readerFile from 'zxing-wasm/reader/zxing_reader.wasm?url'
import type { CodeReaderWorker } from './code-reader.worker'

export type CodeFormat = 'qr_code' | 'code_128' | 'ean_13' | 'ean_8' | 'upc_a' | 'upc_e'

/** Finds codes in a picture, as browsers specify it. */
interface CodeReader {
  detect(picture: HTMLVideoElement): Promise<{ rawValue: string }[]>
}

declare const BarcodeDetector:
  | {
      new (options: { formats: CodeFormat[] }): CodeReader
      getSupportedFormats(): Promise<readonly string[]>
    }
  | undefined

/**
 * The browser's own reader, or where it has none the app's, which is fetched when it is first asked
 * for and kept on the phone. Who may have to scan without a network asks early.
 */
export async function codeReader(formats: CodeFormat[]): Promise<CodeReader> {
  if (typeof BarcodeDetector !== 'undefined') {
    // A phone without the maker's services has the class, but it knows no format.
    const known = await BarcodeDetector.getSupportedFormats()
    if (formats.every((format) => known.includes(format))) return new BarcodeDetector({ formats })
  }
  const reader = await shippedReader()
  return {
    async detect(video) {
      const picture = await createImageBitmap(video)
      return reader.read(transfer(picture, [picture]), formats)
    },
  }
}

let shipped: Promise<Remote<CodeReaderWorker>> | undefined

function shippedReader() {
  shipped ??= startReader().catch((error) => {
    // There may be a network next time.
    shipped = undefined
    throw new DOMException(String(error), 'NetworkError')
  })
  return shipped
}

/** In a worker: it takes long over each picture, and the page has to answer meanwhile. */
async function startReader() {
  const answer = await fetch(readerFile)
  if (!answer.ok) throw new Error(`${answer.status} ${readerFile}`)
  const file = await answer.arrayBuffer()
  const worker = new Worker(new URL('./code-reader.worker.ts', import.meta.url), { type: 'module' })
  const reader = wrap<CodeReaderWorker>(worker)
  await new Promise((resolve, reject) => {
    worker.onerror = ({ message }) => reject(new Error(message))
    reader.start(transfer(file, [file])).then(resolve, reject)
  })
  return reader
}
