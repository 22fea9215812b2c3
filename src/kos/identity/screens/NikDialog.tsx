/*
 * Asks for the number in a form of one field that starts empty, also when a number is stored. It
 * checks with the same nikProblem as the saving does, so both refuse the same input.
 */
import { TextField } from '@mui/material'
import { FormDialog } from '../../../ui/FormDialog'
import { useForm } from '../../../ui/form'
import { nikProblem } from '../identity-number'

export function NikDialog({ customerId, onClose }: { customerId: string; onClose: () => void }) {
  const form = useForm(
    { nik: '' },
    {
      // What is typed holds only nik, so a stored photo stays.
      save: (core, typed) => core.identity.save(customerId, typed),
      doneText: 'NIK disimpan',
      onSaved: onClose,
    },
  )
  return (
    <FormDialog
      form={form}
      title="NIK penghuni"
      submit="Simpan"
      testId="ktp-nik-ok"
      onClose={onClose}
    >
      <TextField
        label="16 angka NIK"
        autoFocus
        // The browser must not offer it to whoever types here next.
        autoComplete="off"
        slotProps={{ htmlInput: { inputMode: 'numeric', 'data-testid': 'ktp-nik' } }}
        {...form.secret('nik', { check: nikProblem })}
      />
    </FormDialog>
  )
}
