import {
  Button,
  Dialog,
  DialogActions,
  DialogContent,
  DialogContentText,
  DialogTitle,
} from '@mui/material'
import { useBackToClose } from './back-to-close'
import { sharedValue } from './shared-value'

interface Question {
  title: string
  text?: string
  yes: string
  no?: string
  testId?: string
}

const asked = sharedValue<(Question & { answer: (yes: boolean) => void }) | undefined>(undefined)

/** Asks before something that can't be undone: `if (await askConfirmation({…})) remove.run(id)` */
export const askConfirmation = (question: Question) =>
  new Promise<boolean>((resolve) =>
    asked.set({
      ...question,
      answer(yes) {
        asked.set(undefined)
        resolve(yes)
      },
    }),
  )

/** Stands once, at the root. */
export function Confirmations() {
  const question = asked.use()
  const close = () => question?.answer(false)
  useBackToClose(question !== undefined, close)
  if (!question) return null
  const { title, text, yes, no = 'Batal', testId, answer } = question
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
