/*
 * Holds the form for a tenant's data, used both by the full page and by the dialog that adds
 * somebody while a room is being filled. A caller first loads the start data, makes the form with
 * the hook, and then passes both to the fields. The fields need the start data as well as the
 * form, because it tells which contact details are masked and what their stored values were.
 * Comparing typed with stored values is how an untouched mask is told from a new number.
 */
import { Stack, TextField, Typography } from '@mui/material'
import type { FocusEvent } from 'react'
import { required, useForm } from '../../../ui/form'
import { OptionChips } from '../../../ui/OptionChips'
import { PaddedSectionTitle } from '../../../ui/rows'
import { phoneProblem } from '../../../values/account-rules'
import type { TenantForm } from '../save-tenant'

interface TenantFormPlan {
  /** Nothing adds somebody new. */
  id?: string | undefined
  /**
   * Must be loaded before the hook runs, since its values are what the form starts with.
   */
  start: TenantForm
  onSaved: (customerId: string) => void
}

/**
 * The draft key holds the id, so each tenant has a draft of their own, while everybody being added
 * shares "tenant/new", on the page and in the dialog alike. Erasing a tenant forgets drafts by
 * this key; change both together.
 */
export const useTenantForm = ({ id, start, onSaved }: TenantFormPlan) =>
  useForm(start.values, {
    draft: `tenant/${id ?? 'new'}`,
    save: (core, typed) => core.tenants.save(typed, id),
    doneText: 'Penghuni disimpan',
    onSaved,
  })

const genders = [
  { value: '', label: 'Tidak diisi' },
  { value: 'L', label: 'Pria' },
  { value: 'P', label: 'Wanita' },
]

interface TenantFieldsProps {
  form: ReturnType<typeof useTenantForm>
  start: TenantForm
}

export function TenantFields({ form, start }: TenantFieldsProps) {
  // The stored values stay as they were loaded, while form.values follows the typing.
  const { canSave, contactHidden, consentText, values: stored } = start
  // Who may only look is told so once, above the form.
  const isHidden = contactHidden && canSave
  const { emergencyPhone } = form.values
  // True as long as the field still holds the mask it was loaded with. The first changed character
  // makes the two differ, and the help text and the selecting on focus stop. An empty field is
  // never masked, as there is nothing to replace.
  const isMasked = isHidden && emergencyPhone !== '' && emergencyPhone === stored.emergencyPhone
  return (
    <>
      <Stack spacing={2}>
        <TextField
          label="Nama lengkap"
          autoCapitalize="words"
          autoComplete="off"
          slotProps={{ htmlInput: { 'data-testid': 'tenant-name' } }}
          {...form.text('name', { check: required })}
        />
        <TextField
          label="No. HP (WA)"
          type="tel"
          autoComplete="off"
          disabled={contactHidden}
          slotProps={{
            formHelperText: { disabled: false },
            htmlInput: { 'data-testid': 'tenant-phone' },
          }}
          {...form.text('phone', {
            // A user who cannot see the number cannot edit the disabled field either, so an empty
            // one must not keep them from saving the rest.
            check: (phone) => !contactHidden && required(phone),
            ...(isHidden && { help: 'Disamarkan. Peran Anda tidak bisa mengubahnya.' }),
          })}
        />
        <TextField
          label="Nama panggilan (untuk papan & satpam)"
          autoCapitalize="words"
          autoComplete="off"
          slotProps={{
            // The label is longer than the field of a phone.
            inputLabel: { shrink: true },
            htmlInput: { 'data-testid': 'tenant-nick' },
          }}
          {...form.text('nickname')}
        />
      </Stack>

      <PaddedSectionTitle>Jenis kelamin</PaddedSectionTitle>
      <OptionChips
        options={genders}
        value={form.values.gender}
        onChange={(gender) => form.set({ gender })}
        testId="tenant-gender"
      />

      <PaddedSectionTitle>Data tambahan (boleh kosong)</PaddedSectionTitle>
      <Stack spacing={2}>
        <TextField label="Kota asal" autoCapitalize="words" {...form.text('originCity')} />
        <TextField label="Kampus / kantor" {...form.text('campusOrWork')} />
        <TextField
          label="Kontak darurat (nama)"
          autoCapitalize="words"
          autoComplete="off"
          slotProps={{ htmlInput: { 'data-testid': 'tenant-ename' } }}
          {...form.text('emergencyName')}
        />
        <TextField
          label="Kontak darurat (no. HP)"
          type="tel"
          autoComplete="off"
          // A masked number can only be replaced as a whole.
          onFocus={({ target }: FocusEvent<HTMLInputElement>) => isMasked && target.select()}
          slotProps={{ htmlInput: { 'data-testid': 'tenant-ephone' } }}
          {...form.text('emergencyPhone', {
            // An unchanged value is not checked: a mask is no valid phone number and would block
            // every save. Anything else that is typed has to pass as a number.
            check: (phone) => phone !== stored.emergencyPhone && phoneProblem(phone),
            ...(isMasked && { help: 'Disamarkan. Ketik nomor baru untuk menggantinya.' }),
          })}
        />
        <TextField label="Catatan" multiline minRows={2} {...form.text('note')} />
      </Stack>

      <Typography variant="body2" color="textSecondary" sx={{ pt: 3 }}>
        {consentText}
      </Typography>
    </>
  )
}
