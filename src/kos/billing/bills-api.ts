/*
 * Gathers the calls on bills, payers and reminders into one object and passes it through signedIn;
 * the work itself stays in the neighbouring modules, some of it under a longer name.
 */
import { signedIn } from '../../store/calls'
import { billDetail } from './bill-detail'
import { billList } from './bill-list'
import { payForm } from './pay-form'
import { earlyPayers, payers, unpayableNote } from './payers'
import { kosReminders, markReminderSent, reminderMessage } from './reminders'
import { billsToSend } from './send-bills'
import { unpaidBills } from './unpaid-bills'

export const billsApi = signedIn({
  list: billList,
  detail: billDetail,
  toSend: billsToSend,
  payers,
  earlyPayers,
  payForm,
  unpayableNote,
  unpaid: unpaidBills,
  reminders: kosReminders,
  reminderMessage,
  markReminderSent,
})
