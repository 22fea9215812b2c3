/*
 * Compares the counted money with the recorded cash of one shift and closes that shift with the
 * count. `staffName` decides the wording and the action: with it the owner's `receiveStaffCash`
 * runs, without it the person's own `handOverCash`. The typed amount drives the difference shown,
 * while a separate flag tells a typed zero from an empty field and unlocks the submit button.
 */
import { Stack, TextField, Typography } from '@mui/material'
import { useState } from 'react'
import { FormDialog } from '../../../ui/FormDialog'
import { useForm } from '../../../ui/form'
import { MoneyField } from '../../../ui/inputs'
import { rupiahText } from '../../../values/money'
import type { CashInHand } from '../cash-in-hand'

interface CashHandoverDialogProps {
  /**
   * Two fields are enough, so callers that have no full `CashInHand`, such as the owner's screens,
   * can open the dialog too.
   */
  held: Pick<CashInHand, 'shiftId' | 'cash'>
  /** Whose cash the owner counts; without it, everybody's own. */
  staffName?: string
  /**
   * Runs both when the dialog is dismissed and after a successful save.
   */
  onClose: () => void
}

export function CashHandoverDialog({ held, staffName, onClose }: CashHandoverDialogProps) {
  const form = useForm(
    { countedCash: 0, note: '' },
    {
      save: (core, typed) => {
        // The id comes from the shift on display, not from a fresh lookup, so the count can't land
        // on another shift opened meanwhile.
        const counted = { shiftId: held.shiftId, ...typed }
        return staffName
          ? core.handover.receiveStaffCash(counted)
          : core.handover.handOverCash(counted)
      },
      doneText: staffName
        ? `Kas ${staffName} sudah dihitung dan ditutup`
        : 'Kas sudah disetor ke pemilik',
      onSaved: onClose,
    },
  )
  // Empty hands are a count as well, but an empty field is none.
  const [isCounted, setCounted] = useState(false)
  // Negative means money is missing: 250.000 counted of 300.000 gives -50.000. Before anything is
  // typed this is minus the whole amount, which is why it is shown only once `isCounted` is set.
  const difference = form.values.countedCash - held.cash

  return (
    <FormDialog
      form={form}
      title={staffName ? `Hitung kas ${staffName}` : 'Setor ke pemilik'}
      submit={staffName ? 'Tutup kas' : 'Setor'}
      disabled={!isCounted}
      testId="handover-ok"
      onClose={onClose}
    >
      <Stack useFlexGap spacing={2} data-testid="handover-dialog">
        <Typography sx={{ fontWeight: 600 }}>
          Tercatat di {staffName ? `kas ${staffName}` : 'Kas saya'}{' '}
          <span style={{ whiteSpace: 'nowrap' }}>{rupiahText(held.cash)}</span>
        </Typography>
        <MoneyField
          label="Uang yang dihitung"
          autoFocus
          testId="handover-counted"
          {...form.money('countedCash')}
          onInput={({ target }) => setCounted(/\d/.test((target as HTMLInputElement).value))}
        />
        <Typography
          color={!isCounted ? 'textSecondary' : difference === 0 ? 'success' : 'error'}
          role="status"
          data-testid="handover-diff"
        >
          {isCounted ? differenceText(difference) : 'Hitung uang di tangan lalu tulis jumlahnya.'}
        </Typography>
        <TextField
          label="Catatan (boleh kosong)"
          slotProps={{ htmlInput: { maxLength: 200, 'data-testid': 'handover-note' } }}
          {...form.text('note')}
        />
      </Stack>
    </FormDialog>
  )
}

/**
 * The word carries the sign, so the amount is printed without it: -50.000 becomes "Kurang
 * Rp50.000".
 */
const differenceText = (difference: number) =>
  difference === 0
    ? 'Pas, tidak ada selisih.'
    : `${difference < 0 ? 'Kurang' : 'Lebih'} ${rupiahText(Math.abs(difference))}`
