import { browserBluetooth } from '../src/platform/bluetooth'
import { printedPaper } from './printed-paper'

/** A receipt printer on its Bluetooth line, as the browser hands it out. */
export class PrinterPort {
  connected = true
  readonly printed: number[] = []
  writable: WritableStream<Uint8Array> | null = null
  /** A stuck printer takes so many more bytes and then keeps the app waiting. */
  room = Infinity
  /** After so many more bytes the line breaks; a new one holds. */
  breaksAfter = Infinity
  answers = true
  opened = false
  forgotten = false

  getInfo = () => ({ bluetoothServiceClassId: '1101' })
  async open() {
    while (!this.answers) await soon()
    this.opened = true
    this.connected = true
    this.writable = this.#stream()
  }
  async close() {
    if (!this.writable) throw new DOMException('The port is closed', 'InvalidStateError')
    await this.writable.abort()
    this.writable = null
  }
  async forget() {
    this.forgotten = true
  }

  /** What one reads on it. */
  paper = (widthMm = 58) => printedPaper(this.printed, widthMm)

  #stream(): WritableStream<Uint8Array> {
    return new WritableStream({
      write: async (chunk, { signal }) => {
        while (this.room < chunk.length) {
          await soon()
          signal.throwIfAborted()
        }
        this.room -= chunk.length
        this.printed.push(...chunk.subarray(0, this.breaksAfter))
        this.breaksAfter -= chunk.length
        if (this.breaksAfter > 0) return
        this.breaksAfter = Infinity
        this.connected = false
        this.writable = null
        throw new DOMException('The device has been lost.', 'NetworkError')
      },
      // As in the browser: the next print gets a stream of its own.
      close: () => {
        this.writable = this.#stream()
      },
    })
  }
}

const soon = () => new Promise((resolve) => setTimeout(resolve, 1))

/** The user picks the last of these from the browser's list. */
export const bluetoothWith = (...ports: PrinterPort[]) =>
  browserBluetooth({
    serial: {
      getPorts: async () => ports.filter((port) => !port.forgotten),
      requestPort: async () => ports.at(-1),
    } as unknown as Serial,
  })
