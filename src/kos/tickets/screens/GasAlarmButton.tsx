/*
 * Opens the emergency dialog with the template for a gas leak, for the building that the alarm of
 * the ticket names, which may be null. The button itself sends nothing.
 */
import CrisisAlert from '@mui/icons-material/CrisisAlert'
import { Button } from '@mui/material'
import { useState } from 'react'
import { useCore } from '../../../ui/core'
import { EmergencyDialog } from '../../announcements/screens/EmergencyDialog'
import type { TicketPage } from '../ticket-page'

/** Warns everybody in the building of a smell of gas. */
export function GasAlarmButton({ alarm }: { alarm: NonNullable<TicketPage['gasAlarm']> }) {
  const [isAsked, setAsked] = useState(false)
  const { data: templates = [] } = useCore((core) => core.announcements.emergencyTemplates)
  // Undefined until the templates have loaded, or if none has this code. An early tap is kept in
  // isAsked, so the dialog appears once the template is there.
  const template = templates.find(({ code }) => code === 'GAS_BOCOR')
  return (
    <>
      <Button
        fullWidth
        variant="contained"
        color="error"
        startIcon={<CrisisAlert />}
        onClick={() => setAsked(true)}
        sx={{ mt: 1.5 }}
        data-testid="ticket-gas-emergency"
      >
        Kirim DARURAT Gas bocor
      </Button>
      {isAsked && template && (
        <EmergencyDialog
          template={template}
          building={alarm.building}
          onClose={() => setAsked(false)}
        />
      )}
    </>
  )
}
