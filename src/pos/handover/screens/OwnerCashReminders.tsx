import NotificationsActiveOutlined from '@mui/icons-material/NotificationsActiveOutlined'
import { Card } from '@mui/material'
import { ListRow } from '../../../ui/ListRow'
import type { StaffCashReminder } from '../cash-reminders'

export const OwnerCashReminders = ({ reminders }: { reminders: readonly StaffCashReminder[] }) =>
  reminders.map(({ shiftId, text }) => (
    <Card key={shiftId} sx={{ mb: 2, bgcolor: 'secondaryContainer.main' }}>
      <ListRow
        inItem
        icon={NotificationsActiveOutlined}
        title={text}
        details="Minta disetor lewat tombol Setor ke pemilik di HP-nya."
        testId={`home-cash-remind-${shiftId}`}
      />
    </Card>
  ))
