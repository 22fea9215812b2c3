/*
 * Lists for the owner the staff whose cash is overdue, one card per shift. A card can be tapped
 * only if its person can no longer sign in; it then opens `CashHandoverDialog` with the name and
 * cash from `leftBehind`. For others it just says to ask for the handover.
 */
import NotificationsActiveOutlined from '@mui/icons-material/NotificationsActiveOutlined'
import { Card } from '@mui/material'
import { useState } from 'react'
import { ListRow } from '../../../ui/ListRow'
import type { StaffCashReminder } from '../cash-reminders'
import { CashHandoverDialog } from './CashHandoverDialog'

/**
 * Keying by shift keeps an open dialog with its own card when another reminder drops out of the
 * list.
 */
export const OwnerCashReminders = ({ reminders }: { reminders: readonly StaffCashReminder[] }) =>
  reminders.map((reminder) => <Reminder key={reminder.shiftId} {...reminder} />)

function Reminder({ shiftId, text, leftBehind }: StaffCashReminder) {
  const [isCounting, setCounting] = useState(false)
  return (
    <Card sx={{ mb: 2, bgcolor: 'secondaryContainer.main' }}>
      <ListRow
        inItem
        icon={NotificationsActiveOutlined}
        title={text}
        details={
          leftBehind
            ? 'Akunnya sudah tidak aktif. Hitung uangnya dan catat di sini.'
            : 'Minta disetor lewat tombol Setor ke pemilik di HP-nya.'
        }
        onClick={leftBehind ? () => setCounting(true) : undefined}
        testId={`home-cash-remind-${shiftId}`}
      />
      {leftBehind && isCounting && (
        <CashHandoverDialog
          held={{ shiftId, cash: leftBehind.cash }}
          staffName={leftBehind.name}
          onClose={() => setCounting(false)}
        />
      )}
    </Card>
  )
}
