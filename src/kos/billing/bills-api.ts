import { signedIn } from '../../store/calls'
import { billDetail } from './bill-detail'
import { billList } from './bill-list'
import { payers, payForm } from './pay-form'
import { kosReminders, markReminderSent, reminderMessage } from './reminders'
import { billsToSend } from './send-bills'
import { unpaidBills, unpayableNote } from './unpaid-bills'

export const billsApi = signedIn({
  list: billList,
  detail: billDetail,
  toSend: billsToSend,
  payers,
  payForm,
  unpayableNote,
  unpaid: unpaidBills,
  reminders: kosReminders,
  reminderMessage,
  markReminderSent,
})
