/*
 * Puts a question to the user and hands back one of three answers, 'YES', 'NO' or 'OTHER_YES',
 * through the `answer` that comes with the question. It keeps no state: `open` is part of the
 * question too, so the dialog stays until its owner changes that. The second yes is drawn within
 * the block of `text` and needs one to appear.
 */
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

export function ConfirmationDialog(question: AskedQuestion) {
  const { title, text, yes, no = 'Batal', testId, noTestId, otherYes, open, answer } = question
  // Escape, a tap beside the dialog and the no button all end here. With `no` set to null only the
  // button is gone, and these other ways still answer 'NO'; left out, `no` becomes "Batal".
  const close = () => answer('NO')
  useBackToClose(open, close)
  return (
    <Dialog open={open} onClose={close}>
      <DialogTitle>{title}</DialogTitle>
      {text && (
        <DialogContent>
          <DialogContentText sx={{ whiteSpace: 'pre-line' }}>{text}</DialogContentText>
          {otherYes && (
            <Button
              variant="outlined"
              onClick={() => answer('OTHER_YES')}
              data-testid={otherYes.testId}
              sx={{ mt: 2 }}
            >
              {otherYes.label}
            </Button>
          )}
        </DialogContent>
      )}
      <DialogActions>
        {no !== null && (
          <Button onClick={close} data-testid={noTestId}>
            {no}
          </Button>
        )}
        <Button onClick={() => answer('YES')} autoFocus data-testid={testId}>
          {yes}
        </Button>
      </DialogActions>
    </Dialog>
  )
}
