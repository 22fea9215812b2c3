/*
 * Turns the codes of a ticket into the words that people read, with the labels of the catalog. A
 * place is named by its room only if the area is empty or KAMAR. Room A12 with another area gets
 * that area's label, and no room and no area give the label of LAIN.
 */
import { labelOf, moduleCatalog } from '../../catalog/module-catalog'
import { rupiahText } from '../../values/money'
import type { TicketView } from './ticket-records'

const { ticketAreas, ticketCategories, ticketStatuses, ticketUrgencies } = moduleCatalog.kos

export const categoryLabel = (code: string) => labelOf(ticketCategories, code)
export const urgencyLabel = (code: string) => labelOf(ticketUrgencies, code)
export const statusLabel = (code: string | null) => labelOf(ticketStatuses, code)

/** "Kamar A12", "Lorong" */
export const ticketPlaceText = ({ unit_code, area }: Pick<TicketView, 'unit_code' | 'area'>) =>
  unit_code && (!area || area === 'KAMAR')
    ? `Kamar ${unit_code}`
    : labelOf(ticketAreas, area || 'LAIN')

/** What tenants read when they pay for a repair. */
export const chargeNote = ({ amount, reason }: { amount: number; reason: string }) =>
  `Biaya perbaikan ${rupiahText(amount)} ditagihkan: ${reason}`
