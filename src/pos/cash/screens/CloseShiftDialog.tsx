/*
 * Takes the counted drawer cash and an optional note, shows how the count differs from the
 * expected cash, and closes the shift. Submitting stays disabled until the count field holds a
 * digit, because its initial 0 looks the same as a counted 0. After saving, the closed row goes to
 * the parent through `onClosed`.
 */
import { TextField, Typography } from '@mui/material'
import { useState } from 'react'
import { FormDialog } from '../../../ui/FormDialog'
import { useForm } from '../../../ui/form'
import { MoneyField } from '../../../ui/inputs'
import { rupiahText } from '../../../values/money'
import type { Shift } from '../open-shifts'
import type { OpenShift } from '../shift-view'

interface CloseShiftDialogProps {
  shift: OpenShift
  onClose: () => void
  onClosed: (shift: Shift) => void
}

export function CloseShiftDialog({ shift, onClose, onClosed }: CloseShiftDialogProps) {
  const form = useForm(
    { countedCash: 0, note: '' },
    {
      save: (core, counted) => core.cash.closeShift({ shiftId: shift.id, ...counted }),
      onSaved(closed) {
        // The dialog is dismissed before the parent gets the closed row and starts on the recap.
        onClose()
        onClosed(closed)
      },
    },
  )
  // An empty drawer is a count as well, but an empty field is none.
  const [isCounted, setCounted] = useState(false)
  // Negative means money is lacking: 1.250.000 counted against 1.255.300 expected gives -5.300,
  // shown as "Selisih kurang Rp5.300". A surplus in a shift that begins with nothing is worded as
  // money from outside today and is not coloured as an error.
  const difference = form.values.countedCash - shift.expectedCash
  // Nobody has counted what earlier days left there.
  const isOlder = difference > 0 && shift.beginsWithNothing

  return (
    <FormDialog
      form={form}
      title="Tutup shift"
      submit="Tutup shift"
      disabled={!isCounted}
      testId="shift-close-ok"
      onClose={onClose}
    >
      <Typography sx={{ fontWeight: 600 }}>
        Uang di laci seharusnya: {rupiahText(shift.expectedCash)}
      </Typography>
      <MoneyField
        label="Uang dihitung"
        autoFocus
        {...form.money('countedCash')}
        onInput={({ target }) => setCounted(/\d/.test((target as HTMLInputElement).value))}
        testId="shift-counted"
      />
      {isCounted && (
        <Typography
          color={isOlder ? 'textPrimary' : difference === 0 ? 'success' : 'error'}
          data-testid="shift-difference"
          role="status"
        >
          {difference === 0
            ? 'Pas, tidak ada selisih'
            : isOlder
              ? `${rupiahText(difference)} di luar uang hari ini`
              : `Selisih ${difference < 0 ? 'kurang' : 'lebih'} ${rupiahText(Math.abs(difference))}`}
        </Typography>
      )}
      <TextField label="Catatan (opsional)" {...form.text('note')} />
    </FormDialog>
  )
}
