/*
 * Gathers the functions of the printer page into one API, wrapped by signedIn, under the names by
 * which the page calls them.
 */
import { signedIn } from '../../store/calls'
import { testDrawer } from '../printer/receipt-printer'
import {
  changePrinter,
  findPrinters,
  hasPrinter,
  printerView,
  printTestPage,
  shareSampleReceipt,
} from './printer-setup'
import { receiptPreview } from './receipt-preview'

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
