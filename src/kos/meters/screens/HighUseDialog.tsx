/*
 * Asks about a use that looks too high before the value is accepted. The caller shows the dialog
 * through useHighUseQuestion and gets one of three answers: nothing when the value is to be typed
 * again, an empty explanation when it is right, or the last value when that one was wrong.
 */
import {
  Button,
  Dialog,
  DialogActions,
  DialogContent,
  DialogTitle,
  Typography,
} from '@mui/material'
import { useBackToClose } from '../../../ui/back-to-close'
import { milliText } from '../../charges/meter-usage'
import { useAskedValue } from './asked-value'

interface HighUse {
  lastMilli: number
  valueMilli: number
  unit: string
  /** Whether the last value may be the wrong one. */
  canBeMistyped: boolean
}

/** Empty: all is right. */
type Explanation = { mistypedMilli?: number }

export const useHighUseQuestion = () => useAskedValue<HighUse, Explanation>(HighUseDialog)

/** A tenant has hardly begun: one of the two values is probably wrong, and the first bill would have it. */
function HighUseDialog({
  lastMilli,
  valueMilli,
  unit,
  canBeMistyped,
  answer,
}: HighUse & { answer: (explanation?: Explanation) => void }) {
  // Closing the dialog or going back counts as typing again, so leaving it never confirms the
  // value.
  const retype = () => answer()
  useBackToClose(true, retype)
  const [last, value] = [lastMilli, valueMilli].map(milliText)
  // Subtracts the stored numbers before making text: 150000 and then 207000 give the text of
  // 57000.
  const use = `${milliText(valueMilli - lastMilli)} ${unit}`
  return (
    <Dialog open onClose={retype} fullWidth maxWidth="xs" data-testid="meter-high">
      <DialogTitle>Pemakaian {use}?</DialogTitle>
      <DialogContent>
        <Typography>
          Sebelumnya {last}, sekarang {value}. Cek meterannya: salah satu angka mungkin salah ketik.
          {canBeMistyped && ` Kalau ${last} yang salah, pemakaian dihitung mulai ${value}.`}
        </Typography>
      </DialogContent>
      <DialogActions sx={{ flexWrap: 'wrap', px: 2, pb: 2 }}>
        <Button onClick={retype} data-testid="meter-retype">
          Ketik ulang
        </Button>
        {canBeMistyped && (
          <Button onClick={() => answer({ mistypedMilli: lastMilli })} data-testid="meter-mistyped">
            {last} salah ketik
          </Button>
        )}
        <Button onClick={() => answer({})} data-testid="meter-right">
          {use} benar
        </Button>
      </DialogActions>
    </Dialog>
  )
}
