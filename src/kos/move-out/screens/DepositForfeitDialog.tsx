/*
 * Asks how much of the deposit is forfeited, and why. The form starts from the present choice and,
 * once submitted, gives the new one to `onChoose`; storing it is left to the caller.
 */
import { RadioGroup, TextField, Typography } from '@mui/material'
import { RadioRow } from '../../../ui/choice-rows'
import { FormDialog } from '../../../ui/FormDialog'
import { useForm } from '../../../ui/form'
import { MoneyField } from '../../../ui/inputs'
import type { DepositForfeitChoice } from '../move-out-choices'

/**
 * The order here is the order of the radio buttons, and each value is also part of its row's test
 * id.
 */
const modes: { value: DepositForfeitChoice['mode']; label: string }[] = [
  { value: 'NONE', label: 'Tidak hangus' },
  { value: 'ALL', label: 'Semua sisa' },
  { value: 'AMOUNT', label: 'Sebagian' },
]

interface DepositForfeitDialogProps {
  choice: DepositForfeitChoice
  onChoose: (choice: DepositForfeitChoice) => void
  onClose: () => void
}

export function DepositForfeitDialog({ choice, onChoose, onClose }: DepositForfeitDialogProps) {
  // `save` calls nothing in the core and returns what was typed, which the form passes on to
  // `onChoose`. A missing reason becomes an empty text, so the field has a value from the start.
  const form = useForm(
    { ...choice, reason: choice.reason ?? '' },
    { save: async (_core, typed): Promise<DepositForfeitChoice> => typed, onSaved: onChoose },
  )
  // Decides which fields show: an amount and a reason for a part, a reason alone for all, neither
  // for none.
  const { mode } = form.values
  return (
    <FormDialog
      form={form}
      title="Deposit hangus"
      submit="Simpan"
      testId="mo-f-ok"
      onClose={onClose}
    >
      <Typography color="textSecondary">
        Contoh: keluar tanpa pemberitahuan sesuai aturan kos.
      </Typography>
      <RadioGroup
        value={mode}
        onChange={(_, next) => form.set({ mode: next as DepositForfeitChoice['mode'] })}
      >
        {modes.map(({ value, label }) => (
          <RadioRow key={value} value={value} label={label} testId={`mo-f-${value}`} />
        ))}
      </RadioGroup>
      {mode === 'AMOUNT' && (
        <MoneyField label="Rupiah" testId="mo-f-amount" {...form.money('amount')} />
      )}
      {mode !== 'NONE' && (
        <TextField
          label="Alasan"
          slotProps={{ htmlInput: { 'data-testid': 'mo-f-reason', maxLength: 200 } }}
          {...form.text('reason')}
        />
      )}
    </FormDialog>
  )
}
