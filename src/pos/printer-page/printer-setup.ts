/*
 * Does the work behind the printer page: it reads and changes the printer setting, finds paired
 * devices, prints a test page and shares a sample receipt. The setting lives in the local database
 * and is read again where it is needed, so a printer that was just picked counts for the next
 * print.
 */
import type { BluetoothPrinter, PrinterList } from '../../platform/bluetooth'
import { type Delivery, pdfDelivery } from '../../printing/delivery'
import { printerLink } from '../../printing/printer-link'
import type { StoreService } from '../../store/store-service'
import {
  type PrinterSetting,
  readPrinterSetting,
  savePrinterSetting,
} from '../printer/printer-setting'
import { printedNotice, printLines } from '../printer/receipt-printer'
import { receiptPreview } from './receipt-preview'
import { testPage } from './test-page'

export const printerView = async ({ db, phone }: StoreService) => ({
  setting: readPrinterSetting(db),
  /** None where the browser has no Bluetooth. */
  lists: await phone.bluetooth.lists(),
})

/**
 * The mac alone decides; a name without one is no printer.
 */
export const hasPrinter = ({ db }: StoreService) => readPrinterSetting(db).mac !== undefined

export type PrinterChoice = Partial<
  Pick<PrinterSetting, 'mac' | 'name' | 'widthMm' | 'qrMode' | 'drawerKick'>
>

export const changePrinter = ({ db }: StoreService, choice: PrinterChoice) =>
  savePrinterSetting(db, choice)

export interface FoundPrinter extends BluetoothPrinter {
  /** By its name; a phone is also paired with headsets and cars. */
  isPrinter: boolean
}

/** What is picked from the browser's list is the printer from then on. */
export async function findPrinters(
  { db, phone }: StoreService,
  list: PrinterList,
): Promise<FoundPrinter[]> {
  const link = printerLink(phone)
  await link.ensureReady()
  const picked = await phone.bluetooth.choose(list)
  // Closing the list without a choice leaves the earlier printer in place.
  if (picked) savePrinterSetting(db, picked)
  // Read after the choice, so that a device picked just now can be among them.
  const paired = await link.pairedPrinters()
  return paired.map((device) => ({ ...device, isPrinter: printerNames.test(device.name) }))
}

/**
 * Matches anywhere in the name and in any case, as in "Printer Bluetooth" or "BT 58mm". It only
 * sets the isPrinter mark; devices that do not match stay in the list.
 */
const printerNames =
  /print|\bpos\b|pos-?\d|mpt|mtp|rpp|ptp|thermal|termal|struk|receipt|kasir|\b(58|80)\s?(mm)?\b|xprinter|xp-|eppos|panda|zjiang|goojprt|epson|tm-|bixolon|sewoo|hprt|rongta|iware|munbyn|peripage|cashino|sunmi|inner|blueprint|zebra|\bbt-?\d|qs-?\d|spp/i

export async function printTestPage(store: StoreService) {
  const setting = readPrinterSetting(store.db)
  // Awaited before the notice is made, so a failed print throws instead of being reported as
  // printed.
  await printLines(store, testPage(setting.widthMm))
  return printedNotice(setting, 'Struk tes')
}

/** For who has no printer: what a customer gets instead. */
export function shareSampleReceipt(store: StoreService, form: 'PDF' | 'TEXT'): Delivery {
  // Both forms carry the same text; the PDF takes it line by line.
  const [subject, text] = ['Contoh struk', receiptPreview(store)]
  return form === 'PDF' ? pdfDelivery('contoh-struk', subject, text.split('\n')) : { subject, text }
}
