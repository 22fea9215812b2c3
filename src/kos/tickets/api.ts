/*
 * Gathers what can be done with tickets into one table of calls and hands it to signedIn, so
 * callers reach all of it in one place.
 */
import { signedIn } from '../../store/calls'
import { assignTicket, technicianTaskText, ticketAssignees } from './assign-ticket'
import { changeTicketStatus } from './change-status'
import { reportForm } from './report-form'
import { reportTicket } from './report-ticket'
import { addTicketCost } from './ticket-costs'
import { ticketList } from './ticket-list'
import { addTicketNote, changeTicketUrgency } from './ticket-notes'
import { ticketPage } from './ticket-page'
import { readTicketPhoto, setAfterPhotoOnLink } from './ticket-photos'
import { saveTicketSettings, ticketSettings } from './ticket-settings'

/**
 * The keys are what callers use, so a function can be renamed without touching them. Callers leave
 * out the store: assignTicket(store, ticketId, assignee) is called as assign(ticketId, assignee).
 */
export const ticketsApi = signedIn({
  list: ticketList,
  page: ticketPage,
  reportForm,
  report: reportTicket,
  changeStatus: changeTicketStatus,
  addNote: addTicketNote,
  changeUrgency: changeTicketUrgency,
  photo: readTicketPhoto,
  showAfterPhoto: setAfterPhotoOnLink,
  assignees: ticketAssignees,
  assign: assignTicket,
  taskText: technicianTaskText,
  addCost: addTicketCost,
  settings: ticketSettings,
  saveSettings: saveTicketSettings,
})
