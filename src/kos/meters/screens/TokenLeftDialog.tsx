/*
 * Records how much a prepaid meter has left, as a TOKEN_KWH reading without context or photo. One
 * field is parsed on saving, and a successful save closes the dialog.
 */
import { FormDialog } from '../../../ui/FormDialog'
import { useForm } from '../../../ui/form'
import { parseTypedMeterValue } from '../meter-keypad'
import { MeterTextField, meterValueProblem } from './MeterTextField'

/** What a prepaid meter shows. */
export function TokenLeftDialog({ unitId, onClose }: { unitId: string; onClose: () => void }) {
  const form = useForm(
    { left: '' },
    {
      save: (core, { left }) =>
        core.meters.save({ unitId, meter: 'TOKEN_KWH', valueMilli: parseTypedMeterValue(left)! }),
      doneText: 'Sisa token dicatat',
      onSaved: onClose,
    },
  )
  // Compared with null so that 0, an empty token, remains a valid entry. A readable value gives
  // false, meaning no problem.
  const check = (left: string) => parseTypedMeterValue(left) === null && meterValueProblem
  return (
    <FormDialog
      form={form}
      title="Sisa kWh token"
      submit="Simpan"
      testId="token-left-ok"
      onClose={onClose}
    >
      <MeterTextField
        label="Sisa kWh di layar meteran"
        unit="kWh"
        autoFocus
        testId="token-left"
        {...form.text('left', { check })}
      />
    </FormDialog>
  )
}
