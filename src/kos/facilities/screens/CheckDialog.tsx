/*
 * Takes the answer to one check: how the facility was found, a note and a photo. Status and note
 * live in the form, while the photo's bytes are held in a state of their own and join them on
 * saving. Picking a photo runs as a separate action, and submitting is blocked until it ends. When
 * the task requires a photo, the form carries an error message for as long as none is picked.
 */
import AddAPhotoOutlined from '@mui/icons-material/AddAPhotoOutlined'
import CheckCircle from '@mui/icons-material/CheckCircle'
import { Button, FormControl, FormHelperText, TextField } from '@mui/material'
import { useState } from 'react'
import { pickPhoto } from '../../../platform/pickers'
import { useAction } from '../../../ui/core'
import { FormDialog } from '../../../ui/FormDialog'
import { useForm } from '../../../ui/form'
import { OptionChips } from '../../../ui/OptionChips'
import type { Day } from '../../../values/days'

interface CheckDialogProps {
  taskId: string
  title: string
  photoRequired: boolean
  /** The day that the check answers; today when left out. */
  dueOn?: Day
  onClose: () => void
}

/**
 * These are statuses, not events such as EMPTY or BROKEN; facilityStatusAfter gives them back
 * unchanged.
 */
const found = [
  { value: 'NORMAL', label: 'Semua baik' },
  { value: 'PERLU_CEK', label: 'Perlu dicek' },
  { value: 'HABIS', label: 'Habis' },
  { value: 'RUSAK', label: 'Rusak' },
]

export function CheckDialog({ taskId, title, photoRequired, dueOn, onClose }: CheckDialogProps) {
  const [photo, setPhoto] = useState<Uint8Array>()
  const form = useForm(
    { status: 'NORMAL', note: '', hasPhoto: false },
    {
      // hasPhoto is not sent; the bytes come from the photo state. A dueOn left out goes along as
      // undefined.
      save: (core, { status, note }) =>
        core.facilities.check(taskId, { dueOn, status, note, photo }),
      doneText: 'Cek tersimpan',
      onSaved: onClose,
    },
  )
  const pick = useAction(() => async () => {
    const picked = await pickPhoto('gallery', { maxWidth: 1600, quality: 85 })
    // Leaving the picker without a choice keeps a photo picked earlier.
    if (!picked) return
    setPhoto(picked)
    // Lets the form's values show that a photo was added, since the bytes are kept outside them.
    form.set({ hasPhoto: true })
  })
  // Gives the message only if a photo is required and missing, and false otherwise. An optional
  // photo therefore never raises an error.
  const photoField = form.checked(
    'photo',
    photoRequired && !photo && 'Tambahkan foto dulu. Tugas ini wajib foto.',
  )
  return (
    <FormDialog
      form={form}
      title={title}
      submit="Sudah dicek"
      testId="fcheck-ok"
      // The photo may still be on its way.
      disabled={pick.busy}
      onClose={onClose}
    >
      <OptionChips
        options={found}
        value={form.values.status}
        onChange={(status) => form.set({ status })}
        testId="fcheck"
      />
      <FormControl error={photoField.error}>
        <Button
          name={photoField.name}
          variant="outlined"
          color={photoField.error ? 'error' : 'primary'}
          startIcon={photo ? <CheckCircle /> : <AddAPhotoOutlined />}
          onClick={() => pick.run()}
          disabled={pick.busy}
          data-testid="fcheck-photo"
        >
          {photoRequired ? 'Foto (wajib)' : 'Foto (pilihan)'}
        </Button>
        {photoField.helperText && <FormHelperText>{photoField.helperText}</FormHelperText>}
      </FormControl>
      <TextField
        label="Catatan (pilihan)"
        multiline
        slotProps={{ htmlInput: { 'data-testid': 'fcheck-note', maxLength: 200 } }}
        {...form.text('note')}
      />
    </FormDialog>
  )
}
