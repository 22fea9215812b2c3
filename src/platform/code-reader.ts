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
 * for and kept on the phone.
 */
export async function codeReader(formats: CodeFormat[]): Promise<CodeReader> {
  const Reader = await ownReader(formats)
  if (Reader) return new Reader({ formats })
  const reader = await shippedReader()
  return {
    async detect(video) {
      const picture = await createImageBitmap(video)
      return reader.read(transfer(picture, [picture]), formats)
    },
  }
}

/** For who will have to scan without a network: the app's reader lies on the phone afterwards. */
export async function keepCodeReader(formats: CodeFormat[]) {
  if (!(await ownReader(formats))) await fetch(readerFile)
}

/** A phone without the maker's services has the class, but it knows no format. */
async function ownReader(formats: CodeFormat[]) {
  if (typeof BarcodeDetector === 'undefined') return undefined
  const known = await BarcodeDetector.getSupportedFormats()
  return formats.every((format) => known.includes(format)) ? BarcodeDetector : undefined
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
