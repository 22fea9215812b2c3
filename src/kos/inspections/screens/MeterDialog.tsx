/*
 * Asks for the value of one meter and, when it is lower than the last known one, for the reason.
 * The typed texts stay as typed in the form; they are parsed for each check and once more for
 * saving, when they become thousandths. The extra fields follow from the value and the chosen
 * reason, so correcting the value makes them vanish.
 */
import { TextField, Typography } from '@mui/material'
import { FormDialog } from '../../../ui/FormDialog'
import { useForm } from '../../../ui/form'
import { OptionChips } from '../../../ui/OptionChips'
import type { InspectionRow } from '../inspection-page'
import { parseMeterInput } from '../meter-rows'

interface MeterDialogProps {
  row: InspectionRow
  meter: NonNullable<InspectionRow['meter']>
  onClose: () => void
}

const explanations = [
  { value: 'replaced', label: 'Meteran diganti' },
  { value: 'rollover', label: 'Berputar dari nol' },
]

/**
 * Gives the message for a text that can't be parsed and false for a good one, so that further
 * checks can follow with ||.
 */
const isNoValue = (typed: string) => parseMeterInput(typed) === null && 'Angka tidak valid'

export function MeterDialog({ row, meter, onClose }: MeterDialogProps) {
  // With lowestMilli at 2760000, "2.750,5" gives 2750500 and needs a reason. An equal value
  // doesn't, nor does any value when there is no lowest one.
  const isSmaller = (typed: string) => {
    const milli = parseMeterInput(typed)
    return milli !== null && meter.lowestMilli !== null && milli < meter.lowestMilli
  }
  // The draft is named after the row, so two meters of a check don't share what was typed.
  const form = useForm(
    { value: '', why: '', closing: '', opening: '0' },
    {
      draft: `inspection-meter/${row.id}`,
      save: (core, { value, why, closing, opening }) => {
        // The reason stays in the form after the value is corrected upwards. Dropping it here
        // keeps an outdated rollover or replacement from being saved with a normal value.
        const explained = isSmaller(value) ? why : ''
        // The parsed numbers are asserted to be there, which relies on the field checks having
        // passed before this runs.
        return core.inspections.changeItem(row.id, {
          meter: {
            valueMilli: parseMeterInput(value)!,
            ...(explained === 'rollover' && { rollover: true }),
            ...(explained === 'replaced' && {
              replacement: {
                closingMilli: parseMeterInput(closing)!,
                openingMilli: parseMeterInput(opening)!,
              },
            }),
          },
        })
      },
      onSaved: onClose,
    },
  )
  const { value, why } = form.values
  const needsReason = isSmaller(value)
  return (
    <FormDialog
      form={form}
      title={row.label}
      submit="Simpan"
      testId="insp-ask-ok"
      onClose={onClose}
    >
      <TextField
        label="Angka"
        autoFocus
        autoComplete="off"
        slotProps={{ htmlInput: { inputMode: 'decimal', 'data-testid': 'insp-ask' } }}
        {...form.text('value', {
          // An unreadable text is reported first; a low value passes as soon as a reason is
          // chosen.
          check: (typed) =>
            isNoValue(typed) || (isSmaller(typed) && !why && 'Ketik ulang, atau pilih sebabnya'),
          help: meter.lastText,
        })}
      />
      {needsReason && (
        <>
          <Typography>{meter.lastText}. Kalau angka yang lebih kecil ini benar, kenapa?</Typography>
          <OptionChips
            options={explanations}
            value={why}
            onChange={(chosen) => form.set({ why: chosen })}
            testId="meter"
          />
        </>
      )}
      {needsReason && why === 'replaced' && (
        <>
          <TextField
            label="Angka tutup meteran lama"
            autoComplete="off"
            slotProps={{ htmlInput: { inputMode: 'decimal', 'data-testid': 'meter-close' } }}
            {...form.text('closing', { check: isNoValue })}
          />
          <TextField
            label="Angka awal meteran baru"
            autoComplete="off"
            slotProps={{ htmlInput: { inputMode: 'decimal', 'data-testid': 'meter-open' } }}
            {...form.text('opening', { check: isNoValue })}
          />
        </>
      )}
    </FormDialog>
  )
}
