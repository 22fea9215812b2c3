/*
 * Shows the page on which a branch is added or edited. The id from the route decides which: it
 * selects the data to load, the draft and the target of the save. The loaded data gives the form
 * its starting values, and the values as they change decide which sections are visible. For an
 * existing branch the page also holds its public profile tile and the buttons that change its
 * state, which work apart from the form's own save.
 */
import Save from '@mui/icons-material/Save'
import { TextField } from '@mui/material'
import { useParams } from 'react-router'
import { PublicProfileTile } from '../../../directory/listing/screens/PublicProfileTile'
import { SwitchRow } from '../../../ui/choice-rows'
import { useFreshCore } from '../../../ui/core'
import { required, useForm } from '../../../ui/form'
import { Loaded } from '../../../ui/Loaded'
import { Page, useGoBack } from '../../../ui/Page'
import { PageForm } from '../../../ui/PageForm'
import { PaddedSectionTitle } from '../../../ui/rows'
import { SelectField } from '../../../ui/SelectField'
import { usualWeek } from '../../../values/opening-hours'
import type { LocationForm } from '../location-form'
import { LocationStateButtons } from './LocationStateButtons'
import { OpeningHoursEditor } from './OpeningHoursEditor'

export function Component() {
  const { id } = useParams()
  // The id is undefined on the page for a new branch. The editor mounts inside Loaded, so its form
  // starts from data that is already there.
  const form = useFreshCore((core) => core.locations.form, id)
  return (
    <Page title={form.data?.title ?? 'Cabang'}>
      <Loaded from={form}>{(view) => <LocationEditor id={id} {...view} />}</Loaded>
    </Page>
  )
}

/**
 * These are the two types that saving accepts; another value would be refused.
 */
const types = [
  { value: 'STORE', label: 'Toko / cabang (melayani pelanggan)' },
  { value: 'WAREHOUSE', label: 'Gudang' },
]

/**
 * The same limit that saving applies to both receipt texts, so typing stops before they can be
 * refused for length.
 */
const receiptText = { maxLength: 300 }

/**
 * With isMain the type is locked, since saving refuses another type for the default location.
 * Without isOwner the price switch gets no handler and only shows its state.
 */
function LocationEditor({
  id,
  location,
  managers,
  isOwner,
  isMain,
  state,
}: LocationForm & { id: string | undefined }) {
  const goBack = useGoBack()
  // The draft key keeps what was typed for one branch away from another: 'location/new' for a new
  // one, otherwise the key ends in the id.
  const form = useForm(location, {
    draft: `location/${id ?? 'new'}`,
    // Anyone but the owner sends no priceOverride at all. A missing value skips the owner check on
    // saving, so the other fields can still be saved.
    save: (core, { priceOverride, ...typed }) =>
      core.locations.save(isOwner ? { ...typed, priceOverride } : typed, id),
    doneText: 'Cabang disimpan',
    onSaved: goBack,
  })
  // In these values, null for openingHours means the hours of the store. Switching on own hours
  // starts from usualWeek, and switching them off sets null again, which drops the edited week.
  const { values } = form
  // Follows the type chosen in the form, not the stored one, so picking Gudang hides the pickup
  // fields and the price switch at once. Nothing here resets the values of the hidden fields.
  const isStore = values.type === 'STORE'
  return (
    <PageForm form={form} submit="Simpan" icon={Save} testId="branch-save" spacing={2}>
      {id && <PublicProfileTile locationId={id} />}
      <TextField
        label="Nama cabang"
        placeholder="mis. Cimahi"
        autoCapitalize="words"
        {...form.text('name', { check: required })}
      />
      <TextField
        label="Kode cabang"
        placeholder="mis. CMH"
        autoCapitalize="characters"
        slotProps={{ htmlInput: { maxLength: 4, 'data-testid': 'branch-code' } }}
        sx={{ 'input:not(:placeholder-shown)': { textTransform: 'uppercase' } }}
        {...form.text('code', {
          // Catches just an empty code; length and characters are judged on saving. The capitals
          // on screen are styling, switched off while the placeholder shows, and the stored
          // capitals come from checkLocation.
          check: (code) => !code.trim() && 'Kode cabang 2–4 huruf/angka',
          help: '2–4 huruf/angka, unik. Dipakai di nomor dokumen: CMH-H2-20261019-0007.',
        })}
      />
      <SelectField label="Jenis" options={types} disabled={isMain} {...form.text('type')} />
      <SelectField
        label="Penanggung jawab (opsional)"
        options={[{ value: '', label: 'Belum ditentukan' }, ...managers]}
        testId="branch-manager"
        {...form.text('managerUserId', { help: 'Staf yang punya akses ke outlet ini' })}
      />
      <TextField label="Alamat" multiline minRows={2} {...form.text('address')} />
      <TextField
        label="Telepon / WhatsApp cabang"
        type="tel"
        {...form.text('phone', {
          help: 'Tampil di halaman lacak cucian & pesan WhatsApp order cabang ini.',
        })}
      />

      {isStore && (
        <>
          <PaddedSectionTitle>Antar-jemput dari web</PaddedSectionTitle>
          <SwitchRow
            label="Terima permintaan jemput"
            hint="Permintaan dari halaman toko masuk ke cabang terdekat yang menerima jemput dan punya kurir aktif."
            checked={values.pickupEnabled}
            onChange={(pickupEnabled) => form.set({ pickupEnabled })}
          />
          <TextField
            label="Titik lokasi cabang"
            placeholder="-6.914744, 107.609810"
            slotProps={{ htmlInput: { 'data-testid': 'branch-point' } }}
            {...form.text('point', {
              help: 'Salin dari aplikasi peta (tekan lama di lokasi cabang → salin koordinat).',
            })}
          />
          <TextField
            label="Jarak jemput maksimal (km)"
            slotProps={{ htmlInput: { inputMode: 'decimal' } }}
            {...form.text('pickupRadius', { help: 'Kosongkan bila tanpa batas.' })}
          />
        </>
      )}

      <PaddedSectionTitle>Profil outlet</PaddedSectionTitle>
      <TextField label="Email outlet (opsional)" type="email" {...form.text('email')} />
      <TextField
        label="Header struk outlet"
        multiline
        slotProps={{ htmlInput: { ...receiptText, 'data-testid': 'branch-header' } }}
        {...form.text('receiptHeader', { help: 'Kosong = header struk toko' })}
      />
      <TextField
        label="Footer struk outlet"
        multiline
        slotProps={{ htmlInput: { ...receiptText, 'data-testid': 'branch-footer' } }}
        {...form.text('receiptFooter', { help: 'Kosong = footer struk toko' })}
      />
      <SwitchRow
        label="Jam buka khusus outlet ini"
        hint="Mati = mengikuti jam buka toko"
        checked={values.openingHours !== null}
        onChange={(own) => form.set({ openingHours: own ? usualWeek : null })}
        testId="branch-own-hours"
      />
      {values.openingHours && (
        <OpeningHoursEditor
          week={values.openingHours}
          onChange={(openingHours) => form.set({ openingHours })}
        />
      )}
      {isStore && (
        <SwitchRow
          label="Izinkan harga khusus outlet"
          hint={
            isOwner
              ? 'Manajer outlet ini boleh mengisi harga layanan sendiri. Mati = outlet memakai harga pusat.'
              : 'Hanya Pemilik yang bisa mengubah izin ini.'
          }
          checked={values.priceOverride === true}
          onChange={isOwner ? (priceOverride) => form.set({ priceOverride }) : undefined}
          testId="branch-price-override"
        />
      )}
      {id && state && (
        <LocationStateButtons
          id={id}
          {...state}
          onDone={() => {
            // The state buttons don't go through this form's save, so its onSaved doesn't run for
            // them. The form is therefore finished by hand, before the page is left.
            form.finish()
            goBack()
          }}
        />
      )}
    </PageForm>
  )
}
