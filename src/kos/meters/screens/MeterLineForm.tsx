/*
 * Carries one meter's value from the key pad to a saved reading. The typed text belongs to the
 * parent; it is parsed and judged anew on each render, which feeds the preview, the spike warning
 * and the state of the save button. Saving runs in a fixed order: in the BULANAN context a dialog
 * may first ask why the value is odd, then the photo is awaited and the core saves, and only after
 * a success do the message and onSaved follow. Dropping out at a dialog saves nothing.
 */
import NavigateNext from '@mui/icons-material/NavigateNext'
import { Alert, Box, Button, Stack, Typography } from '@mui/material'
import { useAction, useCore } from '../../../ui/core'
import { BottomBar, MissingText } from '../../../ui/Page'
import { showDone } from '../../../ui/snackbar'
import { rupiahText } from '../../../values/money'
import { milliText } from '../../charges/meter-usage'
import { CameraPhotoButton, useCameraPhoto } from '../../photos/screens/camera-photo'
import type { MeterEntryView, MeterLine } from '../meter-entry'
import { typedMeterMilli } from '../meter-keypad'
import { judgeMeterValue, type MeterValueCheck, meterSpikeText } from '../meter-values'
import type { TypedMeterReading } from '../save-meter-reading'
import { useHighUseQuestion } from './HighUseDialog'
import { MeterConflictCard } from './MeterConflictCard'
import { MeterValueField } from './MeterValueField'
import { useSmallerValueQuestion } from './SmallerValueDialog'

interface MeterLineFormProps {
  view: MeterEntryView
  line: MeterLine
  /** How far the round has come. */
  progress: string | false
  /**
   * Held by the parent, not here, so this form neither clears nor restores it after a save.
   */
  typed: string
  onType: (typed: string) => void
  onSaved: () => void
  /**
   * Changes only the label of the save button; moving on is left to onSaved.
   */
  hasNext: boolean
  /** From line to line of a round; each where there is one. */
  moves: false | { back: (() => void) | undefined; skip: (() => void) | undefined }
}

export function MeterLineForm({
  view,
  line,
  progress,
  typed,
  onType,
  onSaved,
  hasNext,
  moves,
}: MeterLineFormProps) {
  const camera = useCameraPhoto()
  const usages = useCore((core) => core.meters.usages, line.leaseId, line.meter)
  const smaller = useSmallerValueQuestion()
  const highUse = useHighUseQuestion()
  // The photo is awaited inside the action, so save.busy can cover that wait as well as the save
  // itself.
  const save = useAction(
    (core) => async (reading: TypedMeterReading) => core.meters.save(reading, await camera.ready()),
  )

  // null stands for no usable value: it switches off the judgement and the photo hint and keeps
  // the save button disabled.
  const valueMilli = typedMeterMilli(typed)
  // Until the earlier usages have loaded, an empty list takes their place, so the preview needn't
  // wait for them.
  const check =
    valueMilli === null
      ? undefined
      : judgeMeterValue(valueMilli, line.lastMilli, line, usages.data ?? [], line)

  // False while no value is typed, so that the hint about the photo doesn't show on an untouched
  // line.
  const needsPhoto = valueMilli !== null && view.photoRequired && !camera.photo

  /** undefined: it is typed again. */
  const explain = async (valueMilli: number) => {
    const { mistyped, isLastBilled, unit } = line
    // A meter without an earlier value counts from 0 in both dialogs.
    const lastMilli = line.lastMilli ?? 0
    // A smaller value gets its own question, and the one about high use is then skipped.
    if (check?.smaller) return smaller.ask({ lastMilli, valueMilli, unit, mistyped, isLastBilled })
    // An empty object means there is nothing to explain, unlike undefined, which stops the save.
    // With a usualMilli of 2500, a value of 2500 passes unasked and 2600 goes on to the question.
    if (!mistyped || valueMilli <= mistyped.usualMilli) return {}
    // The last value can be called mistyped only if the new one isn't below the value before it,
    // as usage would turn negative. With 900 before it, 950 may be explained so and 850 may not.
    const canBeMistyped = valueMilli >= (mistyped.lastMilli ?? 0)
    return highUse.ask({ lastMilli, valueMilli, unit, canBeMistyped })
  }

  const saveReading = async () => {
    if (valueMilli === null) return
    // Only the BULANAN context asks; in others the reading is saved without an explanation.
    const explanation = view.context === 'BULANAN' ? await explain(valueMilli) : {}
    // The empty object is truthy and passes; only an answer to type again ends here.
    if (!explanation) return
    const { unitId, meter } = line
    const reading = { unitId, meter, valueMilli, context: view.context, ...explanation }
    // After a save that didn't succeed there is no message and no onSaved, so the parent isn't
    // told to move on.
    if (!(await save.run(reading))) return
    // Who types one value after the other must not hit it in place of a key.
    showDone(`Angka ${line.roomCode} tersimpan`, { atTop: moves !== false })
    onSaved()
  }

  return (
    <Stack component="section" data-testid="meter-round" sx={{ flex: 1 }}>
      <Stack spacing={1} sx={{ pb: 1 }}>
        <div>
          {progress && (
            <Typography variant="body2" color="textSecondary" data-testid="meter-progress">
              {progress}
            </Typography>
          )}
          <Typography variant="h6" component="h2" data-testid="meter-room">
            Kamar {line.roomCode} · {line.label}
          </Typography>
          {/* From room to room the keys stay where they are. */}
          <Box sx={{ '@media (min-height: 640px)': { minHeight: 40 } }}>
            <Typography variant="body2">{line.details}</Typography>
            {line.isDone && (
              <Typography variant="caption" component="p" color="primary">
                Sudah diisi {line.currentText}. Isi lagi hanya bila salah.
              </Typography>
            )}
          </Box>
        </div>
        {line.conflicts.length > 0 && (
          <MeterConflictCard conflicts={line.conflicts} canPick={view.canPick} />
        )}
        <MeterValueField
          unitText={line.unit}
          hint={line.lastText}
          typed={typed}
          onChange={onType}
          warning={check ? previewText(check, line.unit) : null}
        />
        {check?.spikeX10 && (
          <Alert severity="warning" data-testid="meter-spike">
            {meterSpikeText(line.label, check.spikeX10)} Tagihan ditandai "perlu dicek" sampai
            diperiksa.
          </Alert>
        )}
        <CameraPhotoButton
          camera={camera}
          label={view.photoRequired ? 'Foto meteran (wajib)' : 'Foto meteran'}
          testId="meter-photo"
          sx={{ alignSelf: 'center' }}
        />
      </Stack>
      <BottomBar>
        <MissingText>{needsPhoto && 'Ambil foto meteran dulu'}</MissingText>
        <Button
          variant="contained"
          fullWidth
          endIcon={<NavigateNext />}
          onClick={saveReading}
          disabled={valueMilli === null || needsPhoto || save.busy}
          data-testid="meter-save"
        >
          {hasNext ? 'Simpan & berikutnya' : 'Simpan'}
        </Button>
        {moves && (
          <Box sx={{ display: 'flex', justifyContent: 'space-between', mt: 0.5 }}>
            <Button onClick={moves.back} disabled={!moves.back} data-testid="meter-prev">
              Sebelumnya
            </Button>
            <Button onClick={moves.skip} disabled={!moves.skip} data-testid="meter-skip">
              Lewati
            </Button>
          </Box>
        )}
      </BottomBar>
      {smaller.dialog}
      {highUse.dialog}
    </Stack>
  )
}

/**
 * The hint about a smaller value wins over usage and amount, since those depend on an explanation
 * not yet given. A null usage shows nothing, while a null amount is shown as 0 rupiah.
 */
function previewText({ usageMilli, amountIdr, smaller }: MeterValueCheck, unit: string) {
  if (smaller) return 'Lebih kecil dari bulan lalu'
  return usageMilli === null
    ? null
    : `${milliText(usageMilli)} ${unit} · ${rupiahText(amountIdr ?? 0)}`
}
