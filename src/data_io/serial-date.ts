import { addDays, type Day } from '../values/days'

/**
 * The day that a spreadsheet stores as a number. Spreadsheets count a 29 February 1900 that never
 * was, so from day 60 on the count starts one day earlier.
 */
export const excelSerialDate = (serial: number, from1904 = false): Day =>
  addDays(from1904 ? '1904-01-01' : serial < 60 ? '1899-12-31' : '1899-12-30', Math.floor(serial))
