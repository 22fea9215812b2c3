/*
 * Builds the texts about an import as a whole from rows that were planned one by one. They are
 * about tenants who get a new lease, so a file without any gives no texts. Each text that does not
 * apply becomes false and is filtered out at the end.
 */
import { type Day, dayBefore } from '../../values/days'
import { rupiahText } from '../../values/money'
import { sumOf } from '../../values/sum-of'
import { leaseEndDate } from '../leases/lease-period'
import type { ImportHeaders } from './import-columns'
import type { PlannedRow } from './row-checks'

/** What no single row shows, and an owner sees at once: a price in the wrong rows, a month that nobody pays. */
export function wholeFileTexts(
  rows: readonly PlannedRow[],
  { headers, today, canTakeBack }: { headers: ImportHeaders; today: Day; canTakeBack: boolean },
): string[] {
  const newcomers = rows.filter(({ tenant, lease }) => tenant && !lease)
  if (newcomers.length === 0) return []
  const settled = newcomers.filter(({ isSecondRoom }) => isSecondRoom)
  // Counted by phone, so a tenant who takes two rooms in the file is one person.
  const people = new Set(
    newcomers.flatMap(({ tenant, isSecondRoom }) => (isSecondRoom ? [] : tenant?.phone)),
  ).size
  // The totals wait until no row has errors, because a row that was refused may still have a rent
  // of 0.
  const isComplete = rows.every(({ errors }) => errors.length === 0)
  // The last day of a one-month lease that would start today; who has paid beyond it is listed.
  const monthEndsOn = leaseEndDate(today, 1)!
  // Rent for several months is paid ahead by its nature.
  const paidAhead = newcomers.filter(
    ({ tenant, firstBillOn }) =>
      tenant!.months < 2 && firstBillOn && dayBefore(firstBillOn) > monthEndsOn,
  )
  return [
    !headers.has('deposit') && 'Kolom "deposit" tidak ada: semua penghuni masuk tanpa deposit',
    isComplete &&
      people > 0 &&
      `${people} penghuni baru, sewa semuanya ${rupiahText(sumOf(newcomers, ({ rentIdr }) => rentIdr))} per bulan`,
    paidAhead.length > 0 &&
      `Lunas sampai lebih dari sebulan lagi: baris ${rowNumbersText(paidAhead)}. Bila tidak, tulis tanggal terakhir yang sudah dibayar, mis. 14/01/2027.`,
    settled.length > 0 &&
      `Penghuni sudah tercatat di kamar lain: baris ${rowNumbersText(settled)}. Kedua kamar akan ditagih.${
        canTakeBack
          ? ' Kode kamarnya dibetulkan? Pulihkan dulu backup dari sebelum impor yang salah.'
          : ''
      }`,
  ].filter((text) => text !== false)
}

/** "3, 5–8": it may be each row of a large house. */
function rowNumbersText(rows: readonly Pick<PlannedRow, 'number'>[]) {
  const numbers = new Set(rows.map(({ number }) => number))
  return [...numbers]
    .filter((number) => !numbers.has(number - 1))
    .map((first) => {
      // Of rows 3, 5, 6, 7 and 8 only 3 and 5 have no number before them, so each opens a run.
      // From 5 the loop walks on to 8, which gives "3, 5–8".
      let last = first
      while (numbers.has(last + 1)) last++
      return last > first ? `${first}–${last}` : first
    })
    .join(', ')
}
