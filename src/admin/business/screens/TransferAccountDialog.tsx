/*
 * Asks for a bank account in a dialog, hands it to addTransferAccount and closes once it is saved.
 */
import { TextField } from '@mui/material'
import { FormDialog } from '../../../ui/FormDialog'
import { useForm } from '../../../ui/form'

export function TransferAccountDialog({ onClose }: { onClose: () => void }) {
  const form = useForm(
    { bank: '', number: '', holder: '' },
    {
      draft: 'transfer-account',
      // The fields have no checks of their own: blanks are refused by addTransferAccount, whose
      // errors name bank or number, the same keys as in this form.
      save: (core, account) => core.business.addTransferAccount(account),
      onSaved: onClose,
    },
  )
  return (
    <FormDialog form={form} title="Rekening transfer" submit="Simpan" onClose={onClose}>
      <TextField label="Bank" placeholder="mis. Bank Contoh" autoFocus {...form.text('bank')} />
      <TextField
        label="Nomor rekening"
        slotProps={{ htmlInput: { inputMode: 'numeric' } }}
        {...form.text('number')}
      />
      <TextField label="Atas nama" autoCapitalize="words" {...form.text('holder')} />
    </FormDialog>
  )
}
