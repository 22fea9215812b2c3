import { BarcodeDetector, prepareZXingModule } from 'barcode-detector/ponyfill'
import { expose } from 'comlink'
import type { CodeFormat } from './code-reader'

const worker = {
  async start(wasmBinary: ArrayBuffer) {
    // Left alone, the library would load this file from somebody else's server.
    await prepareZXingModule({ overrides: { wasmBinary }, fireImmediately: true })
  },
  async read(picture: ImageBitmap, formats: CodeFormat[]) {
    const codes = await new BarcodeDetector({ formats }).detect(picture)
    picture.close()
    return codes.map(({ rawValue }) => ({ rawValue }))
  },
}

export type CodeReaderWorker = typeof worker

expose(worker)
