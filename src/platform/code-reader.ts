import readerFile from 'zxing-wasm/reader/zxing_reader.wasm?url'

export type CodeFormat = 'qr_code' | 'code_128' | 'ean_13' | 'ean_8' | 'upc_a' | 'upc_e'

/** Finds codes in a picture, as browsers specify it. */
interface CodeReader {
  detect(picture: HTMLVideoElement): Promise<{ rawValue: string }[]>
}

interface CodeReaderClass {
  new (options: { formats: CodeFormat[] }): CodeReader
  getSupportedFormats(): Promise<readonly string[]>
}

declare const BarcodeDetector: CodeReaderClass | undefined

/**
 * The browser's own reader, or where it has none the app's, which is fetched when it is first asked
 * for and kept on the phone. Who may have to scan without a network asks early.
 */
export async function codeReader(formats: CodeFormat[]): Promise<CodeReader> {
  const Reader = (await ownReader(formats)) ?? (await shippedReader())
  return new Reader({ formats })
}

/** A phone without the maker's services has the class, but it knows no format. */
async function ownReader(formats: CodeFormat[]) {
  if (typeof BarcodeDetector === 'undefined') return undefined
  const known = await BarcodeDetector.getSupportedFormats()
  return formats.every((format) => known.includes(format)) ? BarcodeDetector : undefined
}

let shipped: Promise<CodeReaderClass> | undefined

function shippedReader() {
  shipped ??= loadReader().catch((error) => {
    // There may be a network next time.
    shipped = undefined
    throw new DOMException(String(error), 'NetworkError')
  })
  return shipped
}

async function loadReader() {
  const answer = await fetch(readerFile)
  if (!answer.ok) throw new Error(`${answer.status} ${readerFile}`)
  const wasmBinary = await answer.arrayBuffer()
  const { BarcodeDetector, prepareZXingModule } = await import('barcode-detector/ponyfill')
  // Left alone, it would load this file from somebody else's server.
  await prepareZXingModule({ overrides: { wasmBinary }, fireImmediately: true })
  return BarcodeDetector
}
