/*
 * Asks how a meter can show less than last time and turns the choice into an explanation for the
 * caller. A caller awaits ask from useSmallerValueQuestion and places the returned dialog on its
 * page. A rollover or a typing error is answered at once, while a replacement needs two more
 * values, checked here first. Closing the dialog by any route answers undefined, which callers
 * take as a wish to type the value again.
 */
import {
  Button,
  Dialog,
  DialogActions,
  DialogContent,
  DialogTitle,
  Stack,
  Typography,
} from '@mui/material'
import { useState } from 'react'
import { useBackToClose } from '../../../ui/back-to-close'
import { showErrorSnack } from '../../../ui/snackbar'
import { AppError } from '../../../values/app-error'
import { meterRolloverBase, milliText } from '../../charges/meter-usage'
import type { MeterLine } from '../meter-entry'
import { parseTypedMeterValue } from '../meter-keypad'
import { useAskedValue } from './asked-value'
import { MeterTextField } from './MeterTextField'

/**
 * The Milli values share one scale, so they can be compared and subtracted directly.
 */
interface SmallerValue {
  lastMilli: number
  valueMilli: number
  unit: string
  /** From where it counts if the last value was wrong; null: nobody can take that one back. */
  mistyped: Pick<NonNullable<MeterLine['mistyped']>, 'lastMilli'> | null
  /** The tenant has the bill with the last value. */
  isLastBilled?: boolean
}

/** How a meter came to show less than before. */
type Explanation =
  | { rollover: true }
  | { replacement: { closingMilli: number; openingMilli: number } }
  | { mistypedMilli: number }

/**
 * The dialog must also be rendered by the caller; otherwise the promise from ask stays open with
 * nothing to answer it.
 */
export const useSmallerValueQuestion = () =>
  useAskedValue<SmallerValue, Explanation>(SmallerValueDialog)

function SmallerValueDialog({
  lastMilli,
  valueMilli,
  unit,
  mistyped,
  isLastBilled,
  answer,
}: SmallerValue & { answer: (explanation?: Explanation) => void }) {
  const [closing, setClosing] = useState('')
  // A new meter mostly starts from zero, so this is filled in; the closing value has no such
  // default.
  const [opening, setOpening] = useState('0')
  // Answering with nothing is what tells the caller to stop without saving.
  const retype = () => answer()
  useBackToClose(true, retype)
  const answerReplaced = () => {
    // Both texts go through the same parser, so closing and opening end up in the scale of
    // lastMilli and valueMilli.
    const [closingMilli, openingMilli] = [closing, opening].map(parseTypedMeterValue)
    const problem = replacementProblem(closingMilli, openingMilli, { lastMilli, valueMilli })
    // A problem leaves the dialog open with its fields untouched. The assertions hold because
    // replacementProblem lets only two numbers through.
    if (problem) showErrorSnack(new AppError('INVALID', problem))
    else answer({ replacement: { closingMilli: closingMilli!, openingMilli: openingMilli! } })
  }
  // Offered only if usage counted from the earlier value isn't negative. With 900 as that value,
  // 950 qualifies and 850 doesn't; without an earlier value, 0 is the limit.
  const canBeMistyped = mistyped && valueMilli >= (mistyped.lastMilli ?? 0)
  // What was left up to the turn plus what came after it. If the base is 100000, a step from 99900
  // to 50 gives 100000 - 99900 + 50 = 150.
  const usage = meterRolloverBase(lastMilli) - lastMilli + valueMilli
  // More than half a round hints at a typing error rather than a turn. With a base of 100000, 5000
  // followed by 4900 would be 99900 of usage, and twice that exceeds the base, so the rollover
  // button loses its emphasis.
  const isNearlyARound = 2 * usage > meterRolloverBase(lastMilli)
  return (
    <Dialog open onClose={retype} fullWidth maxWidth="xs" data-testid="meter-smaller">
      <DialogTitle>Angka lebih kecil dari bulan lalu</DialogTitle>
      <DialogContent>
        <Stack spacing={1.5}>
          <Typography>
            Bulan lalu {milliText(lastMilli)}, sekarang {milliText(valueMilli)}. Pilih yang sesuai:
          </Typography>
          {canBeMistyped && (
            <Typography>
              {milliText(lastMilli)} salah ketik: pemakaian dihitung dari{' '}
              {milliText(mistyped.lastMilli ?? valueMilli)}.
            </Typography>
          )}
          <Typography>
            Berputar dari nol: pemakaian {milliText(usage)} {unit}.
          </Typography>
          <Typography>
            Meteran diganti: isi angka tutup meteran lama dan angka awal meteran baru.
          </Typography>
          {!canBeMistyped && isLastBilled && (
            <Typography>
              Begitu juga kalau {milliText(lastMilli)} salah ketik dan sudah ditagih: angka tutupnya{' '}
              {milliText(lastMilli)}, angka awalnya yang benar waktu itu. Kelebihannya potong dari
              tagihan.
            </Typography>
          )}
          <MeterTextField
            label="Angka tutup meteran lama"
            value={closing}
            onChange={({ target }) => setClosing(target.value)}
            testId="meter-close"
          />
          <MeterTextField
            label="Angka awal meteran baru"
            value={opening}
            onChange={({ target }) => setOpening(target.value)}
            testId="meter-open"
          />
        </Stack>
      </DialogContent>
      <DialogActions sx={{ flexWrap: 'wrap', px: 2, pb: 1 }}>
        <Button onClick={retype} data-testid="meter-retype">
          Ketik ulang
        </Button>
        <Button onClick={answerReplaced} data-testid="meter-replaced">
          Meteran diganti
        </Button>
        {canBeMistyped && (
          <Button onClick={() => answer({ mistypedMilli: lastMilli })} data-testid="meter-mistyped">
            {milliText(lastMilli)} salah ketik
          </Button>
        )}
        <Button
          // A hurried thumb would bill a whole round of the meter.
          variant={canBeMistyped || isNearlyARound ? 'text' : 'contained'}
          onClick={() => answer({ rollover: true })}
          data-testid="meter-rollover"
        >
          Berputar dari nol
        </Button>
      </DialogActions>
    </Dialog>
  )
}

/** The core refuses it as well, but only after the dialog has gone with what was typed in it. */
function replacementProblem(
  closing: number | null | undefined,
  opening: number | null | undefined,
  { lastMilli, valueMilli }: Pick<SmallerValue, 'lastMilli' | 'valueMilli'>,
) {
  // Tested by type and not by truth, as 0 is a valid opening value.
  if (typeof closing !== 'number' || typeof opening !== 'number') {
    return 'Isi angka tutup dan angka awal'
  }
  // An equal value passes: the old meter then used nothing since the last reading.
  if (closing < lastMilli) return 'Angka tutup meteran lama lebih kecil dari bulan lalu'
  // Equal values pass here too, for a new meter that hasn't counted anything yet. Without this
  // check its usage could be negative.
  if (valueMilli < opening) return 'Angka sekarang lebih kecil dari angka buka meteran baru'
}
