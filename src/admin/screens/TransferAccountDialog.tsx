/*
 * Asks for the bank, number and holder of a transfer account and hands the three texts to the core
 * as one object. The dialog has no open flag: the parent mounts it to show it, so it starts with
 * empty fields each time.
 */
import { Button, Dialog, DialogActions, DialogContent, DialogTitle, TextField } from '@mui/material'
import { useBackToClose } from '../../ui/back-to-close'
import { useAction } from '../../ui/core'
import { useForm } from '../../ui/form'

export function TransferAccountDialog({ onClose }: { onClose: () => void }) {
  const add = useAction((core) => core.profile.addTransferAccount)
  const form = useForm({ bank: '', number: '', holder: '' })
  useBackToClose(true, onClose)
  return (
    <Dialog open onClose={onClose} fullWidth maxWidth="xs">
      <form
        noValidate
        onSubmit={form.submit(async (account) => {
          // Closes only after a truthy result; otherwise the typed account stays in the fields for
          // another try. The button is disabled meanwhile, so one account is not sent twice.
          if (await add.run(account)) onClose()
        })}
      >
        <DialogTitle>Rekening transfer</DialogTitle>
        <DialogContent sx={{ display: 'grid', gap: 2 }}>
          <TextField
            label="Bank"
            placeholder="mis. BCA"
            autoFocus
            margin="dense"
            {...form.text('bank')}
          />
          <TextField
            label="Nomor rekening"
            slotProps={{ htmlInput: { inputMode: 'numeric' } }}
            {...form.text('number')}
          />
          <TextField label="Atas nama" autoCapitalize="words" {...form.text('holder')} />
        </DialogContent>
        <DialogActions>
          <Button onClick={onClose}>Batal</Button>
          <Button type="submit" disabled={add.busy}>
            Simpan
          </Button>
        </DialogActions>
      </form>
    </Dialog>
  )
}
