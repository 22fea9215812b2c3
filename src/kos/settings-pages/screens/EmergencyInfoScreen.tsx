/*
 * Shows a form for a boarding house's emergency details and saves it through the core. Component
 * loads the stored values and passes them to EmergencyInfoForm, which keeps what is typed and
 * hands it over as a whole on submit, then goes back. Photos take a separate path: PhotoButton
 * sends each picked picture to the core on its own, without waiting for the submit button. The two
 * lists at the top drive the text fields, so their names must be field names of the form.
 */
import AddAPhotoOutlined from '@mui/icons-material/AddAPhotoOutlined'
import Check from '@mui/icons-material/Check'
import { Button, Stack, TextField, Typography } from '@mui/material'
import { pickPhoto } from '../../../platform/pickers'
import { SwitchRow } from '../../../ui/choice-rows'
import { useAction, useFreshCore } from '../../../ui/core'
import { useForm } from '../../../ui/form'
import { Loaded } from '../../../ui/Loaded'
import { Page, useGoBack } from '../../../ui/Page'
import { PageForm } from '../../../ui/PageForm'
import type { EmergencyForm, EmergencyPhotoKey } from '../../settings/emergency-info'

/**
 * The form draws one text field per entry, and a photo button below it where photo is set. With
 * photo undefined, as for 'exits', only the text field appears. The as const keeps each name a
 * literal type, which lets form.text(name) and PhotoButton be checked against their keys.
 */
const places = [
  { name: 'assembly', label: 'Titik kumpul', photo: 'assembly' },
  { name: 'apar', label: 'Letak APAR (pemadam api)', photo: 'apar' },
  { name: 'firstAid', label: 'Letak kotak P3K', photo: 'firstAid' },
  { name: 'exits', label: 'Jalur keluar', photo: undefined },
  { name: 'hospital', label: 'Puskesmas / rumah sakit terdekat', photo: undefined },
] as const

const phones = [
  { name: 'guardPhone', label: 'Nomor penjaga (tombol Telepon penjaga)', testId: 'emg-guard' },
  { name: 'ownerPhone', label: 'Nomor pemilik', testId: 'emg-owner' },
] as const

export function Component() {
  // The form is built only from loaded data, since Loaded calls its child with the result.
  const info = useFreshCore((core) => core.settings.emergencyInfo)
  return (
    <Page title="Info darurat">
      <Loaded from={info}>{(start) => <EmergencyInfoForm {...start} />}</Loaded>
    </Page>
  )
}

interface EmergencyInfoFormProps {
  values: EmergencyForm
  /**
   * Keys of the places that have a picture already. It only decides how the buttons look: with
   * ['apar'], the APAR button reads 'Foto tersimpan · ganti' and the firstAid one 'Tambah foto'.
   */
  withPhoto: EmergencyPhotoKey[]
  canManage: boolean
}

function EmergencyInfoForm({ values: stored, withPhoto, canManage }: EmergencyInfoFormProps) {
  const goBack = useGoBack()
  // The loaded values are the starting point, and onSaved leaves the page. Pictures are not part
  // of these values, so they are not in what save receives.
  const form = useForm(stored, {
    draft: 'emergency-info',
    save: (core, typed) => core.settings.saveEmergencyInfo(typed),
    doneText: 'Info darurat tersimpan',
    onSaved: goBack,
  })
  // The locked prop is false for someone who can manage, and otherwise the sentence giving the
  // reason. The phone labels are kept shrunk, so they stay above the field even when it is empty.
  return (
    <PageForm
      form={form}
      submit="Simpan"
      locked={!canManage && 'Hanya pemilik / admin yang bisa mengubah.'}
      testId="emg-save"
      spacing={2}
    >
      <Typography variant="body2" color="textSecondary">
        Tampil di tautan penghuni dan tetap bisa dibuka tanpa internet setelah pernah dibuka.
      </Typography>
      {places.map(({ name, label, photo }) => (
        <Stack key={name}>
          <TextField
            label={label}
            multiline
            maxRows={2}
            slotProps={{ htmlInput: { maxLength: 300, 'data-testid': `emg-${name}` } }}
            {...form.text(name)}
          />
          {photo && <PhotoButton name={photo} label={label} isStored={withPhoto.includes(photo)} />}
        </Stack>
      ))}
      {phones.map(({ name, label, testId }) => (
        <TextField
          key={name}
          label={label}
          type="tel"
          slotProps={{
            inputLabel: { shrink: true },
            htmlInput: { maxLength: 300, 'data-testid': testId },
          }}
          {...form.text(name)}
        />
      ))}
      <SwitchRow
        label="Tampilkan nomor pemilik di info darurat"
        checked={form.values.showOwnerPhone}
        onChange={(showOwnerPhone) => form.set({ showOwnerPhone })}
        testId="emg-show-owner"
      />
      <Typography variant="body2" color="textSecondary">
        Nomor darurat umum: 112, 110 polisi, 113 pemadam, 118 ambulans. Cek ulang nomor di daerah
        Anda.
      </Typography>
    </PageForm>
  )
}

interface PhotoButtonProps {
  name: EmergencyPhotoKey
  label: string
  isStored: boolean
}

function PhotoButton({ name, label, isStored }: PhotoButtonProps) {
  // Picking and saving are one action, so add.busy covers both and the button stays disabled until
  // they end. If the picker returns no picture, nothing is sent and the stored photo stays.
  const add = useAction((core) => async () => {
    const picture = await pickPhoto('gallery', { maxWidth: 1600, maxHeight: 1600, quality: 85 })
    if (picture) await core.settings.addEmergencyPhoto(name, picture)
  })
  const text = isStored ? 'Foto tersimpan · ganti' : 'Tambah foto'
  // Several of these buttons can show the same text, so the aria-label puts the place in front, as
  // in 'Letak kotak P3K: Tambah foto'.
  return (
    <Button
      startIcon={isStored ? <Check /> : <AddAPhotoOutlined />}
      onClick={() => add.run()}
      disabled={add.busy}
      aria-label={`${label}: ${text}`}
      data-testid={`emg-photo-${name}`}
      sx={{ alignSelf: 'start' }}
    >
      {text}
    </Button>
  )
}
