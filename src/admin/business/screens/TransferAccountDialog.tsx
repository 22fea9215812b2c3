import { Button, TextField } from '@mui/material'
import { useAction } from '../../../ui/core'
import { FormDialog } from '../../../ui/FormDialog'
import { useForm } from '../../../ui/form'

export function TransferAccountDialog({ onClose }: { onClose: () => void }) {
  const add = useAction((core) => core.business.addTransferAccount)
  const form = useForm({ bank: '', number: '', holder: '' })
  return (
    <FormDialog
      title="Rekening transfer"
      onClose={onClose}
      onSubmit={form.submit(async (account) => {
        if (await add.run(account)) onClose()
      })}
      submit={
        <Button type="submit" disabled={add.busy}>
          Simpan
        </Button>
      }
    >
      <TextField label="Bank" placeholder="mis. BCA" autoFocus {...form.text('bank')} />
      <TextField
        label="Nomor rekening"
        slotProps={{ htmlInput: { inputMode: 'numeric' } }}
        {...form.text('number')}
      />
      <TextField label="Atas nama" autoCapitalize="words" {...form.text('holder')} />
    </FormDialog>
  )
}
