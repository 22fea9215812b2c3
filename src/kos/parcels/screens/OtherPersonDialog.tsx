/*
 * Handing a parcel to somebody other than its recipient is one form here: a name, a code when the
 * parcel asks for one, and proof by signature or photo. Name and code live in the form, under a
 * draft of their own for each parcel, while the signature and the photo are held beside it and
 * join only when save calls core.parcels.handOut. The mayStart check comes from the caller, and
 * onClose serves both for cancelling and for a finished save.
 */
import AddAPhotoOutlined from '@mui/icons-material/AddAPhotoOutlined'
import Check from '@mui/icons-material/Check'
import DrawOutlined from '@mui/icons-material/DrawOutlined'
import { Button, FormHelperText, Stack, TextField } from '@mui/material'
import { useState } from 'react'
import { pickPhoto } from '../../../platform/pickers'
import { useAction } from '../../../ui/core'
import { FormDialog } from '../../../ui/FormDialog'
import { useForm } from '../../../ui/form'
import { askSignature } from '../../../ui/signature/ask-signature'
import { useCameraPhoto } from '../../photos/screens/camera-photo'
import type { HandOutDialogProps } from './HandOutBar'

const pickPerson = () => pickPhoto('gallery', { maxWidth: 1600, maxHeight: 1600, quality: 85 })

/** Who takes a parcel and doesn't know its code leaves their name, and a signature or a photo. */
export function OtherPersonDialog({ parcel, mayStart, onClose }: HandOutDialogProps) {
  const person = useCameraPhoto(pickPerson)
  const [signature, setSignature] = useState<Uint8Array>()
  const form = useForm(
    { name: '', code: '' },
    {
      draft: `package-out/${parcel.id}`,
      mayStart,
      // The photo is awaited here because the proof check below already passes while one is still
      // being taken in. noCode is true for a manager whose code is blank, also when the parcel
      // shows no code field; somebody who can't manage sends false whatever was typed.
      save: async (core, { name, code }) =>
        core.parcels.handOut(parcel.id, {
          mode: 'OTHER',
          name,
          code,
          photo: await person.ready(),
          signature,
          noCode: parcel.canManage && !code.trim(),
        }),
      doneText: 'Paket diserahkan',
      onSaved: onClose,
    },
  )
  const name = form.values.name.trim()
  // The statement names the person only if a name was typed, so a blank name gives just the parcel
  // number. Backing out of signing keeps an earlier signature, and a blank name coming back
  // doesn't wipe the one in the form.
  const sign = useAction(() => async () => {
    const title = 'Tanda tangan pengambil'
    const statement = `Paket ${parcel.number} diambil${name && ` oleh ${name}`}.`
    const signed = await askSignature({ title, statement, name })
    if (!signed) return
    setSignature(signed.png)
    if (signed.name.trim()) form.set({ name: signed.name })
  })
  // One of the two is enough, and a photo still in progress counts, so that nobody has to wait for
  // it before saving.
  const proof = form.checked(
    'proof',
    !person.photo && !person.busy && !signature && 'Foto pengambil atau tanda tangan wajib',
    'Cukup salah satu',
  )
  return (
    <FormDialog
      form={form}
      title={parcel.hasCode && !parcel.asksCode ? 'Siapa yang mengambil?' : 'Diambil orang lain'}
      submit="Serahkan"
      testId="package-other-ok"
      onClose={onClose}
    >
      <TextField
        label="Nama pengambil"
        autoFocus
        autoCapitalize="words"
        autoComplete="off"
        slotProps={{ htmlInput: { 'data-testid': 'package-other-name', maxLength: 60 } }}
        {...form.text('name', {
          check: (typed) => typed.trim().length < 2 && 'Tulis nama pengambil',
        })}
      />
      {parcel.asksCode && (
        <TextField
          label="Kode dari penghuni"
          autoComplete="off"
          slotProps={{
            htmlInput: { inputMode: 'numeric', maxLength: 4, 'data-testid': 'package-other-code' },
          }}
          {...form.secret('code', {
            // A manager may leave this empty; everybody else needs exactly four digits. "123"
            // fails for both, "0123" passes for both.
            check: (typed) =>
              !(parcel.canManage && !typed) && !/^\d{4}$/.test(typed) && 'Kode ambil 4 angka',
            ...(parcel.canManage && {
              help: 'Kosongkan bila menyerahkan tanpa kode (tercatat)',
            }),
          })}
        />
      )}
      <Stack spacing={1}>
        <Button
          variant="outlined"
          startIcon={signature ? <Check /> : <DrawOutlined />}
          disabled={sign.busy}
          onClick={() => sign.run()}
          data-testid="package-other-sign"
          sx={{ px: 1 }}
        >
          Tanda tangan pengambil
        </Button>
        <Button
          variant="outlined"
          startIcon={person.photo ? <Check /> : <AddAPhotoOutlined />}
          disabled={person.busy}
          onClick={person.take}
          data-testid="package-other-photo"
        >
          Foto pengambil
        </Button>
        <FormHelperText error={proof.error}>{proof.helperText}</FormHelperText>
      </Stack>
    </FormDialog>
  )
}
