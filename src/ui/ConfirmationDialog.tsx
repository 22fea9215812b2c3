import {
  Button,
  Dialog,
  DialogActions,
  DialogContent,
  DialogContentText,
  DialogTitle,
} from '@mui/material'
import { useBackToClose } from './back-to-close'
import type { AskedQuestion } from './confirm'

export default function ConfirmationDialog(question: AskedQuestion) {
  const { title, text, yes, no = 'Batal', testId, answer } = question
  const close = () => answer(false)
  useBackToClose(true, close)
  return (
    <Dialog open onClose={close} data-testid={testId}>
      <DialogTitle>{title}</DialogTitle>
      {text && (
        <DialogContent>
          <DialogContentText>{text}</DialogContentText>
        </DialogContent>
      )}
      <DialogActions>
        <Button onClick={close} data-testid={testId && `${testId}-no`}>
          {no}
        </Button>
        <Button onClick={() => answer(true)} autoFocus data-testid={testId && `${testId}-yes`}>
          {yes}
        </Button>
      </DialogActions>
    </Dialog>
  )
}
