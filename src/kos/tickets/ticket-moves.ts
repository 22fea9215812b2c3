/*
 * Holds the rules for which status staff may give a ticket next. The same table feeds the buttons
 * offered and the check made when one is chosen, so the two cannot disagree.
 */
import { AppError } from '../../values/app-error'

/** What staff can do with a ticket; tenants reopen it, and time closes it, elsewhere. */
const titles = {
  DIKERJAKAN: 'Mulai dikerjakan',
  SELESAI: 'Selesai dikerjakan',
  BERES: 'Penghuni bilang sudah beres',
  DITOLAK: 'Tolak',
} as const

export type TicketMove = keyof typeof titles

const nextStatuses = new Map<string, readonly TicketMove[]>([
  ['DITERIMA', ['DIKERJAKAN', 'SELESAI', 'DITOLAK']],
  ['DIBUKA_LAGI', ['DIKERJAKAN', 'SELESAI', 'DITOLAK']],
  ['DIKERJAKAN', ['SELESAI', 'DITOLAK']],
  ['SELESAI', ['DIKERJAKAN', 'BERES']],
])

/**
 * A status without an entry, such as BERES or DITOLAK, offers no moves.
 */
export const ticketMoves = (status: string) =>
  (nextStatuses.get(status) ?? []).map((to) => ({ to, title: titles[to] }))

/** Who is turned away reads why. */
export function checkTicketMove(from: string, to: TicketMove, tenantNote: string | null) {
  if (!nextStatuses.get(from)?.includes(to)) {
    throw new AppError('INVALID', 'Status ini tidak bisa dipilih sekarang')
  }
  // A missing note counts as empty, so a refusal needs at least three characters.
  if (to === 'DITOLAK' && (tenantNote ?? '').length < 3) {
    throw new AppError(
      'INVALID',
      'Tulis alasan untuk penghuni, contoh: di luar tanggung jawab kos',
    ).at('tenantNote')
  }
}
