/*
 * Turns a lease, its bills and the current day into one tone and up to two short texts on what
 * needs attention. Late bills come first and decide the tone whatever the status is; then the
 * status counts, and last a coming end. Nothing is read from the database or the clock, so the
 * caller has to supply bills, renewal and day.
 */
import { type Day, daysBetween } from '../../values/days'
import { rupiahText } from '../../values/money'
import type { KosInvoiceRow } from '../billing/kos-invoices'
import { ENDS_SOON_DAYS } from '../tenancies/ends-soon'
import type { KosLease } from '../tenancies/lease-records'
import { isRunning } from '../tenancies/lease-statuses'

interface Standing {
  /** As the statuses of rooms are coloured. */
  tone: string
  /** What needs somebody today or soon. */
  now: string[]
}

interface Known {
  invoices: readonly KosInvoiceRow[]
  isRenewed: boolean
  today: Day
}

/** How things stand with a lease, seen at a glance. */
export function leaseStanding(lease: KosLease, { invoices, isRenewed, today }: Known): Standing {
  const late = lateText(invoices)
  // A renewed lease gets no text about its end, so an active one stays TERISI up to its last day.
  const next = isRenewed ? null : nextText(lease, today)
  return {
    tone: late ? 'TELAT' : (toneOf[lease.status] ?? (next ? 'AKAN_KOSONG' : 'TERISI')),
    now: [late, next].filter((text) => text !== null),
  }
}

/**
 * A status without an entry, such as AKTIF, falls through to the choice between AKAN_KOSONG and
 * TERISI.
 */
const toneOf: Record<string, string | undefined> = {
  DIPESAN: 'DIPESAN',
  AKAN_KELUAR: 'AKAN_KOSONG',
  SELESAI: 'SELESAI',
  BATAL: 'SELESAI',
}

function lateText(invoices: readonly KosInvoiceRow[]) {
  const late = invoices.filter(({ daysLate }) => daysLate > 0)
  if (late.length === 0) return null
  const owed = late.reduce((sum, bill) => sum + bill.balanceIdr + bill.pendingLateFeeIdr, 0)
  const days = Math.max(...late.map(({ daysLate }) => daysLate))
  return `Telat ${days} hari, belum dibayar ${rupiahText(owed)}`
}

function nextText({ status, start_on, end_on, move_out_on }: KosLease, today: Day) {
  if (status === 'DIPESAN') return start_on && `Rencana masuk ${daysAwayText(today, start_on)}`
  if (status === 'AKAN_KELUAR') {
    if (!move_out_on) return null
    // Moving out today is not past yet and reads "Rencana keluar hari ini".
    return move_out_on < today
      ? pastEndText(status, move_out_on, today)
      : `Rencana keluar ${daysAwayText(today, move_out_on)}`
  }
  // There is no lower bound: an end that has passed gives a negative number of days and still
  // shows, as "Kontrak habis 3 hari lalu".
  const isEnding = isRunning(status) && end_on && daysBetween(today, end_on) <= ENDS_SOON_DAYS
  return isEnding ? `Kontrak habis ${daysAwayText(today, end_on)}` : null
}

/** Of a lease that nobody has renewed or settled since its last day. */
export function pastEndText(status: string, lastDay: Day, today: Day) {
  const ago = daysAwayText(today, lastDay)
  return status === 'AKAN_KELUAR' ? `Keluar ${ago}, belum dihitung` : `Habis ${ago}`
}

function daysAwayText(today: Day, day: Day) {
  const days = daysBetween(today, day)
  if (days === 0) return 'hari ini'
  if (days === 1) return 'besok'
  if (days === -1) return 'kemarin'
  return days > 0 ? `${days} hari lagi` : `${-days} hari lalu`
}
