import { Button, DialogContentText, TextField } from '@mui/material'
import { useAction } from '../../../ui/core'
import { FormDialog } from '../../../ui/FormDialog'
import { useForm } from '../../../ui/form'
import { PinField } from '../../../ui/PinField'

interface ArchiveLocationDialogProps {
  id: string
  name: string
  /** Brings an archived location back. */
  archived: boolean
  onDone: () => void
  onClose: () => void
}

export function ArchiveLocationDialog({
  id,
  name,
  archived,
  onDone,
  onClose,
}: ArchiveLocationDialogProps) {
  const verb = archived ? 'Pulihkan' : 'Arsipkan'
  const act = useAction(
    (core) => (typedName: string, pin: string) =>
      archived ? core.locations.restore(id, pin) : core.locations.archive(id, typedName, pin),
    `${name} ${archived ? 'dipulihkan (masih nonaktif)' : 'diarsipkan'}`,
  )
  const form = useForm({ typedName: '', pin: '' })
  return (
    <FormDialog
      title={`${verb} ${name}?`}
      onClose={onClose}
      onSubmit={form.submit(async ({ typedName, pin }) => {
        if (await act.run(typedName, pin)) onDone()
      })}
      submit={
        <Button
          type="submit"
          variant="contained"
          color={archived ? 'primary' : 'error'}
          disabled={act.busy}
          data-testid="archive-ok"
        >
          {verb}
        </Button>
      }
    >
      <DialogContentText>
        {archived
          ? 'Outlet kembali ke daftar sebagai nonaktif. Aktifkan setelahnya bila akan dipakai lagi.'
          : 'Untuk outlet yang sudah tutup permanen. Transaksi, pelanggan, laporan, dan riwayatnya tetap tersimpan; outlet tidak muncul lagi di pilihan.'}
      </DialogContentText>
      {!archived && (
        <TextField
          label={`Ketik nama outlet: ${name}`}
          slotProps={{ htmlInput: { 'data-testid': 'archive-name' } }}
          {...form.text('typedName')}
        />
      )}
      <PinField label="PIN Pemilik" autoComplete="off" testId="archive-pin" {...form.text('pin')} />
    </FormDialog>
  )
}
