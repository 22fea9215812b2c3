import {
  Box,
  Button,
  Dialog,
  DialogActions,
  DialogContent,
  DialogTitle,
  Stack,
} from '@mui/material'
import type { ReactNode } from 'react'
import { useBackToClose } from './back-to-close'
import type { Form } from './form'

interface FormDialogProps {
  form: Form
  title: string
  /** What the button will do. */
  submit: string
  /** Of the button while it does that, where it may take long. */
  busyText?: string
  /** Of the button that only closes: "Batal", unless the form is about cancelling something. */
  cancel?: string
  /** Of what can't simply be done again. */
  color?: 'primary' | 'error'
  testId?: string
  /** While there is nothing that could be saved. */
  disabled?: boolean
  onClose: () => void
  children: ReactNode
}

export function FormDialog({
  form,
  title,
  submit,
  busyText = submit,
  cancel = 'Batal',
  color = 'primary',
  testId,
  disabled,
  onClose,
  children,
}: FormDialogProps) {
  const close = () => {
    form.finish()
    onClose()
  }
  useBackToClose(true, close)
  return (
    <Dialog
      open
      // A thumb beside the dialog must not throw away what was typed.
      onClose={(_, reason) => (reason === 'escapeKeyDown' || !form.hasUnsaved()) && close()}
      fullWidth
      maxWidth="xs"
    >
      {/* Its parts are the dialog's own, whose buttons stay in sight while the fields scroll. */}
      <Box component="form" {...form.props} sx={{ display: 'contents' }}>
        <DialogTitle>{title}</DialogTitle>
        <DialogContent>
          <Stack spacing={2} sx={{ pt: 1 }}>
            {children}
          </Stack>
        </DialogContent>
        <DialogActions sx={{ px: 2, pb: 2 }}>
          <Button onClick={close}>{cancel}</Button>
          <Button
            type="submit"
            variant="contained"
            color={color}
            disabled={disabled || form.busy}
            data-testid={testId}
          >
            {form.busy ? busyText : submit}
          </Button>
        </DialogActions>
      </Box>
    </Dialog>
  )
}
