/*
 * Shows the receipt preview as plain text in a dialog. The text comes from the printer part of the
 * core; a monospaced pre element keeps its columns aligned and scrolls sideways when lines are
 * wide.
 */
import { Box, Button, Dialog, DialogActions, DialogContent, DialogTitle } from '@mui/material'
import { useBackToClose } from '../../../ui/back-to-close'
import { useCore } from '../../../ui/core'
import { Loaded } from '../../../ui/Loaded'

export function ReceiptPreviewDialog({ title, onClose }: { title: string; onClose: () => void }) {
  const preview = useCore((core) => core.printer.receiptPreview)
  // Constantly true because the parent mounts this dialog only while it is open.
  useBackToClose(true, onClose)
  return (
    <Dialog open onClose={onClose}>
      <DialogTitle>{title}</DialogTitle>
      <DialogContent>
        <Loaded from={preview}>
          {(text) => (
            <Box
              component="pre"
              data-testid="invite-preview-text"
              sx={{ m: 0, fontFamily: 'monospace', fontSize: 12, overflowX: 'auto' }}
            >
              {text}
            </Box>
          )}
        </Loaded>
      </DialogContent>
      <DialogActions>
        <Button onClick={onClose}>Tutup</Button>
      </DialogActions>
    </Dialog>
  )
}
