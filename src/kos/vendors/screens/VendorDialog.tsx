/*
 * Shows the form for adding or changing a vendor and sends it to core.vendors.save. The same
 * fields serve both cases; whether a vendor was passed in decides the title, the starting values
 * and whether an id goes along.
 */
import { TextField } from '@mui/material'
import { FormDialog } from '../../../ui/FormDialog'
import { useForm } from '../../../ui/form'
import type { Vendor } from '../vendors'

interface VendorDialogProps {
  /** undefined: somebody new. */
  vendor: Vendor | undefined
  onClose: () => void
}

export function VendorDialog({ vendor, onClose }: VendorDialogProps) {
  const form = useForm(
    { name: vendor?.name ?? '', phone: vendor?.phone ?? '' },
    {
      // Without an id saveVendor adds a new row, so the id must go along when somebody is changed.
      save: (core, typed) => core.vendors.save({ ...typed, ...(vendor && { id: vendor.id }) }),
      onSaved: onClose,
    },
  )
  return (
    <FormDialog
      form={form}
      title={vendor ? 'Ubah teknisi' : 'Teknisi baru'}
      submit="Simpan"
      testId="vendor-ok"
      onClose={onClose}
    >
      <TextField
        label="Nama, contoh Pak Lanu AC"
        autoCapitalize="words"
        autoComplete="off"
        slotProps={{ htmlInput: { maxLength: 160, 'data-testid': 'vendor-name' } }}
        {...form.text('name', {
          // The same limit as in saveVendor, which checks again after cleaning the text.
          check: (name) => name.trim().length < 2 && 'Nama teknisi wajib diisi',
        })}
      />
      <TextField
        label="Nomor WA"
        type="tel"
        autoComplete="off"
        slotProps={{ htmlInput: { maxLength: 40, 'data-testid': 'vendor-phone' } }}
        {...form.text('phone')}
      />
    </FormDialog>
  )
}
