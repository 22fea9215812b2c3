/*
 * Gathers the printer calls under the names the screens use, all wrapped by `signedIn`. The work
 * is done in the imported functions; nothing is decided here.
 */
import { signedIn } from '../../store/calls'
import { receiptPreview } from '../sales/receipt-preview'
import {
  changePrinter,
  findPrinters,
  hasPrinter,
  printerView,
  printTestPage,
  shareSampleReceipt,
} from './printer-setup'
import { testDrawer } from './receipt-printer'

export const printerApi = signedIn({
  view: printerView,
  hasPrinter,
  find: findPrinters,
  change: changePrinter,
  printTestPage,
  testDrawer,
  receiptPreview,
  shareSampleReceipt,
})
