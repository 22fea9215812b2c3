/*
 * Turns receipt lines or the drawer command into bytes and sends them to the chosen printer. Both
 * exported senders start with `currentPrinter`, which stops them with NO_PRINTER before anything
 * is sent, and end in `send`. The setting is read afresh on each call, so a change counts from the
 * next print.
 */
import { encodeEscPos } from '../../printing/escpos'
import { printerLink } from '../../printing/printer-link'
import type { ReceiptLine } from '../../printing/receipt-line'
import type { StoreService } from '../../store/store-service'
import { AppError } from '../../values/app-error'
import { type PrinterSetting, readPrinterSetting } from './printer-setting'

type Store = Pick<StoreService, 'db' | 'phone'>

/** Whether money for the drawer came with what is printed: only a first print may open it. */
export type FirstPrint = 'cash' | 'cashless'

// Pin 2 for 50 ms, then 500 ms of rest.
const OPEN_DRAWER = [27, 64, 27, 112, 0, 25, 250]

export async function printLines(
  store: Store,
  lines: readonly ReceiptLine[],
  firstPrint?: FirstPrint,
) {
  const setting = currentPrinter(store)
  const receipt = encodeEscPos(lines, setting.qrMode, setting.widthMm)
  // Without `firstPrint` the drawer stays shut whatever the setting. With CASH stored, 'cash'
  // opens it and 'cashless' does not; EVERY opens it for both.
  const opens = firstPrint && opensDrawer(setting, firstPrint)
  // The drawer command stands before the receipt in the same byte array, so the printer gets it
  // first and one `send` is enough.
  await send(store, setting, opens ? Uint8Array.from([...OPEN_DRAWER, ...receipt]) : receipt)
}

export async function testDrawer(store: Store) {
  const setting = currentPrinter(store)
  await send(store, setting, Uint8Array.from(OPEN_DRAWER))
  return `Perintah buka laci dikirim ke ${setting.name ?? 'printer'}`
}

/** "Struk tercetak di RPP02N" */
export const printedNotice = ({ name }: Pick<PrinterSetting, 'name'>, what: string) =>
  `${what} tercetak di ${name ?? 'printer'}`

const opensDrawer = ({ drawerKick }: PrinterSetting, firstPrint: FirstPrint) =>
  drawerKick === 'EVERY' || (drawerKick === 'CASH' && firstPrint === 'cash')

function currentPrinter({ db }: Store) {
  // Taking `mac` out lets the check below narrow it to a string, so the return type promises
  // `send` an address.
  const { mac, ...setting } = readPrinterSetting(db)
  if (!mac) throw new AppError('NO_PRINTER', 'Printer belum diatur. Buka Pengaturan → Printer.')
  return { mac, ...setting }
}

function send(
  { phone }: Store,
  { mac, name }: ReturnType<typeof currentPrinter>,
  bytes: Uint8Array,
) {
  const link = printerLink(phone)
  if (name) link.nameOf(mac, name)
  return link.send(mac, bytes)
}
