/*
 * Asks for the owner's PIN, and when archiving also for the typed name, then archives or restores
 * one location. The archived flag picks the call, the wording and the colour together, so one form
 * serves both directions.
 */
import { DialogContentText, TextField } from '@mui/material'
import { FormDialog } from '../../../ui/FormDialog'
import { useForm } from '../../../ui/form'
import { PinField } from '../../../ui/PinField'

interface ArchiveLocationDialogProps {
  id: string
  name: string
  /** Brings an archived location back. */
  archived: boolean
  /**
   * Called once the save has succeeded; onClose is for the dialog itself.
   */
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
  const form = useForm(
    { typedName: '', pin: '' },
    {
      save: async (core, { typedName, pin }) => {
        // The name field isn't shown when restoring, so its empty text is left out of the call.
        // When archiving, the name goes on as typed, and the comparison with the stored name is
        // left to the core.
        if (archived) await core.locations.restore(id, pin)
        else await core.locations.archive(id, typedName, pin)
      },
      doneText: `${name} ${archived ? 'dipulihkan (masih nonaktif)' : 'diarsipkan'}`,
      onSaved: onDone,
    },
  )
  return (
    <FormDialog
      form={form}
      title={`${verb} ${name}?`}
      submit={verb}
      color={archived ? 'primary' : 'error'}
      testId="archive-ok"
      onClose={onClose}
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
      <PinField
        label="PIN Pemilik"
        autoComplete="off"
        testId="archive-pin"
        {...form.secret('pin')}
      />
    </FormDialog>
  )
}
