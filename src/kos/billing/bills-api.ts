import { signedIn } from '../../store/calls'
import { billDetail } from './bill-detail'
import { billList } from './bill-list'
import { kosReminders, markReminderSent, reminderMessage } from './reminders'
import { billMessage, billsToSend } from './send-bills'
import { unpaidBills } from './unpaid-bills'

export const billsApi = signedIn({
  list: billList,
  detail: billDetail,
  toSend: billsToSend,
  message: billMessage,
  unpaid: unpaidBills,
  reminders: kosReminders,
  reminderMessage,
  markReminderSent,
})
