/*
 * Loads one stored guest stay and reads its status code, both for what the stay counts and for the
 * text that people see.
 */
import type { LocalDb } from '../../db/local-db'
import { requireRow } from '../../db/rows'
import type { Row } from '../../db/schema/tables'

export type GuestStay = Row<'kos_guest_stays'>

export const loadGuestStay = (db: LocalDb, id: string): GuestStay =>
  requireRow(db, 'kos_guest_stays', id, 'Tamu menginap')

/** Neither costs anything nor counts as nights of the month. */
export const isCalledOff = (status: string) => status === 'BATAL' || status === 'DITOLAK'

const statusLabels: Record<string, string | undefined> = {
  MENUNGGU: 'Menunggu persetujuan',
  DILAPOR: 'Tercatat',
  MENGINAP: 'Tercatat',
  SELESAI: 'Tercatat',
  DITOLAK: 'Ditolak',
  BATAL: 'Batal',
}

/**
 * A code that the table lacks is shown as it is, so a new status never leaves an empty label.
 */
export const guestStayStatusLabel = (status: string) => statusLabels[status] ?? status
