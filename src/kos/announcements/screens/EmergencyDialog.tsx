/*
 * Shows the filled text of an emergency and sends it once confirmed. Only the code of the
 * template, the building and an id go to raiseEmergency, which fills the text again. After success
 * the dialog closes and showSent leads on to what was sent.
 */
import CrisisAlert from '@mui/icons-material/CrisisAlert'
import {
  Button,
  Dialog,
  DialogActions,
  DialogContent,
  DialogContentText,
  DialogTitle,
} from '@mui/material'
import { useState } from 'react'
import { useBackToClose } from '../../../ui/back-to-close'
import { useAction } from '../../../ui/core'
import type { EmergencyTemplate } from '../emergencies'
import { useShowSent } from './sent-announcement'

interface EmergencyDialogProps {
  template: EmergencyTemplate
  /** The only building that hears of it. */
  building?: { id: string; name: string } | null
  onClose: () => void
}

/** The last look before everybody is warned. */
export function EmergencyDialog({ template, building, onClose }: EmergencyDialogProps) {
  // Kept as long as the dialog is open, so a second try with the same id finds what the first one
  // may have stored.
  const [id] = useState(() => crypto.randomUUID())
  const raise = useAction((core) => core.announcements.raiseEmergency)
  const showSent = useShowSent()
  useBackToClose(true, onClose)
  const send = async () => {
    const sent = await raise.run({ id, template: template.code, locationId: building?.id ?? null })
    // Without a result the dialog stays open for another try.
    if (!sent) return
    // Closed first, so that the dialog is not left open when the page changes.
    onClose()
    showSent(sent.value)
  }
  // The text keeps its line breaks through pre-line, among them the empty line before the
  // disclaimer.
  return (
    <Dialog open onClose={onClose}>
      <DialogTitle sx={{ display: 'flex', alignItems: 'center', gap: 1, color: 'error.main' }}>
        <CrisisAlert />
        DARURAT: {template.title}
      </DialogTitle>
      <DialogContent>
        {building && (
          <DialogContentText sx={{ fontWeight: 600, mb: 1 }}>
            Untuk penghuni {building.name}
          </DialogContentText>
        )}
        <DialogContentText sx={{ whiteSpace: 'pre-line' }}>{template.text}</DialogContentText>
      </DialogContent>
      <DialogActions sx={{ px: 2, pb: 2 }}>
        <Button onClick={onClose}>Batal</Button>
        <Button
          variant="contained"
          color="error"
          disabled={raise.busy}
          onClick={send}
          data-testid="emergency-send"
        >
          Kirim DARURAT
        </Button>
      </DialogActions>
    </Dialog>
  )
}
