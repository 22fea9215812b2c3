import { AppError } from '../values/app-error'
import { classicPrinters } from './bluetooth-classic'
import { type BluetoothRadio, lowEnergyPrinters } from './bluetooth-low-energy'
import { notAvailable } from './not-available'

export interface BluetoothPrinter {
  mac: string
  name: string
}

export interface ConnectOptions {
  mac: string
  /** Ways to open the line, in the order to try. */
  strategies: string[]
  timeoutMs: number
  /** How long the printer rests once connected. */
  settleMs: number
  /** The same when the first way had failed. */
  fallbackSettleMs: number
}

export interface ConnectResult {
  ok: boolean
  strategy?: string
  error?: string
  device?: string
}

export interface WriteOptions {
  bytes: Uint8Array
  chunk: number
  pauseMs: number
  timeoutMs: number
}

export interface WriteResult {
  ok: boolean
  written: number
  total: number
  error?: string
}

/** The browser's own lists, from which the user picks a printer. */
export type PrinterList = 'paired' | 'nearby'

/** One line to one printer at a time. */
export interface Bluetooth {
  /** Which lists there are: none where the browser has no Bluetooth. */
  lists(): Promise<PrinterList[]>
  /** "blocked" can only be undone in the phone's settings. */
  requestPermission(): Promise<'granted' | 'denied' | 'blocked'>
  enabled(): Promise<boolean>
  paired(): Promise<BluetoothPrinter[]>
  /**
   * A web app sees only printers that its user picked from the browser's own list, which opens no
   * later than a few seconds after a tap. Nothing when the user closes it.
   */
  choose(list: PrinterList): Promise<BluetoothPrinter | undefined>
  connect(options: ConnectOptions): Promise<ConnectResult>
  write(options: WriteOptions): Promise<WriteResult>
  isConnected(): Promise<boolean>
  disconnect(): Promise<void>
}

/** One kind of printers, as the browser reaches them. */
export interface PrinterKind {
  known(): Promise<BluetoothPrinter[]>
  choose(): Promise<BluetoothPrinter>
  /** Nothing when the browser does not let the app use it. May ask the user to pick it again. */
  find(mac: string): Promise<Printer | undefined>
}

export interface Printer {
  open(): Promise<void>
  isOpen(): boolean
  /** For one print. Closing it waits until the printer has everything. */
  stream(): WritableStream<Uint8Array>
  close(): Promise<void>
}

interface Radios {
  serial?: Serial
  bluetooth?: BluetoothRadio
}

export function browserBluetooth({ serial, bluetooth }: Radios = navigator): Bluetooth {
  const classic = serial && classicPrinters(serial)
  const lowEnergy = bluetooth && lowEnergyPrinters(bluetooth)
  const kinds = [classic, lowEnergy].filter((kind) => kind !== undefined)
  let printer: Printer | undefined

  async function find(mac: string) {
    for (const kind of kinds) {
      const found = await kind.find(mac)
      if (found) return found
    }
    throw new AppError(
      'BT_PERMISSION',
      'Browser perlu izin lagi untuk printer ini. Buka Pengaturan → Printer, lalu pilih printernya.',
    )
  }

  return {
    // Where there is one kind, both names would open the same list.
    lists: async () => (['paired', 'nearby'] as const).slice(0, kinds.length),
    async requestPermission() {
      // The browser asks by itself when the user picks a printer.
      if (kinds.length > 0) return 'granted'
      throw notAvailable('Browser ini tidak bisa memakai Bluetooth. Buka aplikasi dengan Chrome.')
    },
    enabled: async () => (await bluetooth?.getAvailability()) ?? kinds.length > 0,
    paired: async () => (await Promise.all(kinds.map((kind) => kind.known()))).flat(),
    async choose(list) {
      const kind = list === 'paired' ? (classic ?? lowEnergy) : (lowEnergy ?? classic)
      return kind?.choose().catch((error) => {
        if (!isNothingChosen(error)) throw error
        return undefined
      })
    },
    async connect({ mac, timeoutMs, settleMs }) {
      const found = await find(mac)
      try {
        await within(timeoutMs, found.open())
      } catch (error) {
        // It may still open later and would then be lost to other phones.
        found.close().catch(() => {})
        return { ok: false, device: mac, error: String(error) }
      }
      printer = found
      await pause(settleMs)
      return { ok: true, device: mac }
    },
    async write({ bytes, chunk, pauseMs, timeoutMs }) {
      const total = bytes.length
      let written = 0
      let writer: WritableStreamDefaultWriter<Uint8Array> | undefined
      async function print(writer: WritableStreamDefaultWriter<Uint8Array>) {
        while (written < total) {
          const part = bytes.subarray(written, written + chunk)
          await writer.write(part)
          written += part.length
          await pause(pauseMs)
        }
        await writer.close()
      }
      try {
        if (!printer) throw new Error('not connected')
        writer = printer.stream().getWriter()
        await within(timeoutMs, print(writer))
        return { ok: true, written, total }
      } catch (error) {
        return { ok: false, written, total, error: String(error) }
      } finally {
        // Also ends a print that took too long: its rest must not come out during the next one.
        writer?.releaseLock()
      }
    },
    isConnected: async () => printer?.isOpen() ?? false,
    async disconnect() {
      const last = printer
      printer = undefined
      await last?.close()
    },
  }
}

const isNothingChosen = (error: unknown) =>
  error instanceof DOMException && error.name === 'NotFoundError'

const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms))

async function within<T>(ms: number, work: Promise<T>): Promise<T> {
  let timer: ReturnType<typeof setTimeout> | undefined
  const tooLate = new Promise<never>((_, reject) => {
    timer = setTimeout(() => reject(new Error('timeout')), ms)
  })
  return Promise.race([work, tooLate]).finally(() => clearTimeout(timer))
}
