/*
 * Holds the optional part of the profile form: display name, description, extra types, landmark,
 * delivery, facilities, contacts, a temporary closure and hiding the exact address. What is typed
 * goes into the `ProfileForm` of the screen, so it survives folding this part away, and saving
 * happens there as well. Several blocks depend on values chosen elsewhere in the same form and
 * come or go while it is edited. The loaded profile serves only for hints.
 */
import EventBusy from '@mui/icons-material/EventBusy'
import { Button, Card, InputAdornment, TextField } from '@mui/material'
import { directoryCatalog } from '../../../catalog/directory-catalog'
import { SwitchRow } from '../../../ui/choice-rows'
import { FacilityChips } from '../../../ui/FacilityChips'
import { DateFieldTile } from '../../../ui/inputs'
import { PaddedSectionTitle } from '../../../ui/rows'
import { isIndonesiaCode } from '../../../values/country'
import { storeCategoryOptions } from '../../categories/store-categories'
import { usualName } from '../customer-card'
import type { DirectoryProfile } from '../directory-profile'
import { isEducation } from '../listing-rules'
import { CheckedChoice } from './CheckedChoice'
import type { ProfileForm } from './DirectoryProfileScreen'
import { ExtraTypes } from './ExtraTypes'
import { ServiceAreas } from './ServiceAreas'
import { SubareaRow } from './SubareaRow'

/**
 * The input lengths come from the catalog, so a changed limit there applies here without an edit.
 */
const { limits } = directoryCatalog.storeCategories

interface ProfileDetailsProps {
  form: ProfileForm
  /**
   * Read for the usual name and the phone number, which are shown as what stands in for an empty
   * field.
   */
  profile: DirectoryProfile
}

/** What a building's public profile may say beyond what the map needs. */
export function ProfileDetails({ form, profile }: ProfileDetailsProps) {
  // The blocks test the form's current values, not the loaded profile: extra types need a group
  // other than 'lainnya', the subarea row needs an area, and class formats need `isEducation`. A
  // new choice above therefore shows at once. This component clears nothing when it leaves a block
  // out.
  const { values, set, checked } = form
  // Shapes the postal code field: in Indonesia a number keypad and 5 characters, elsewhere the
  // normal keyboard and 10, as foreign codes may contain letters.
  const isHere = isIndonesiaCode(values.countryCode)
  return (
    <>
      <PaddedSectionTitle>Lengkapi profil</PaddedSectionTitle>
      <TextField
        label="Nama yang dilihat pelanggan"
        autoCapitalize="words"
        slotProps={{ htmlInput: { maxLength: limits.nameMax, 'data-testid': 'pp-name' } }}
        {...form.text('name', { help: `Kosong = ${usualName(profile)}` })}
      />
      <TextField
        label="Deskripsi singkat"
        placeholder="mis. Laundry kiloan 1 hari jadi"
        multiline
        slotProps={{ htmlInput: { maxLength: limits.descriptionMax, 'data-testid': 'pp-desc' } }}
        {...form.text('description')}
      />
      {values.group && values.group !== 'lainnya' && <ExtraTypes form={form} />}
      <TextField
        label="Patokan"
        placeholder="mis. sebelah minimarket, depan masjid"
        slotProps={{ htmlInput: { maxLength: limits.landmarkMax, 'data-testid': 'pp-landmark' } }}
        {...form.text('landmark')}
      />
      <TextField
        label="Kode pos (opsional)"
        slotProps={{
          htmlInput: {
            inputMode: isHere ? 'numeric' : 'text',
            maxLength: isHere ? 5 : 10,
            'data-testid': 'pp-postal',
          },
        }}
        {...form.text('postalCode')}
      />
      {values.area && <SubareaRow form={form} area={values.area} />}

      <PaddedSectionTitle>Antar, jemput & panggilan</PaddedSectionTitle>
      <TextField
        label="Jarak layanan maksimal (km)"
        slotProps={{
          input: { endAdornment: <InputAdornment position="end">km</InputAdornment> },
          htmlInput: { inputMode: 'decimal', 'data-testid': 'pp-radius' },
        }}
        {...form.text('serviceRadiusM', { help: 'Kosongkan bila tanpa batas' })}
      />
      <ServiceAreas form={form} />

      {isEducation(values) && (
        <CheckedChoice {...checked('classFormats', false)}>
          <PaddedSectionTitle>Format kelas</PaddedSectionTitle>
          <FacilityChips
            options={storeCategoryOptions('classFormats')}
            chosen={values.classFormats}
            onChange={(classFormats) => set({ classFormats })}
            testId="pp-class"
          />
        </CheckedChoice>
      )}
      <PaddedSectionTitle>Fasilitas</PaddedSectionTitle>
      <FacilityChips
        options={storeCategoryOptions('amenities')}
        chosen={values.amenities}
        onChange={(amenities) => set({ amenities })}
        testId="pp-amenity"
      />
      <Contacts form={form} profile={profile} />
      <ClosedForNow form={form} />
      <SwitchRow
        label="Sembunyikan alamat persis"
        hint="Untuk usaha di rumah: pelanggan hanya melihat perkiraan lokasi (± 200 m) dan wilayahnya."
        checked={values.hideExact}
        onChange={(hideExact) => set({ hideExact })}
        testId="pp-hide-exact"
      />
    </>
  )
}

/**
 * An empty phone number counts as none: the placeholder then falls back to an example number, and
 * a help text says that no number will be shown. With a phone number it becomes the placeholder
 * itself and the help is left out.
 */
function Contacts({ form, profile: { phone } }: ProfileDetailsProps) {
  // The three social entries are one value of the form, which is why `form.text` is not used for
  // them.
  const { social } = form.values
  // Makes the value and the handler for one entry. The others are copied first: typing "b" for
  // tiktok while instagram is "a" sets instagram "a" and tiktok "b". Without the spread, instagram
  // would be lost.
  const link = (key: keyof typeof social) => ({
    value: social[key],
    // Typed by the one property it reads, so it fits the change events of inputs and text areas
    // alike.
    onChange: ({ target }: { target: { value: string } }) =>
      form.set({ social: { ...social, [key]: target.value } }),
  })
  // The @ is only drawn in front of the field and does not become part of the value. Capitals and
  // corrections are switched off because phone keyboards would otherwise alter a handle.
  const handle = (testId: string) => ({
    input: { startAdornment: <InputAdornment position="start">@</InputAdornment> },
    htmlInput: { autoCapitalize: 'none', autoCorrect: 'off', 'data-testid': testId },
  })
  // A refusal concerns `social` as a whole and is shown in one place, at the website field, which
  // spreads `checked` after its own link props.
  return (
    <>
      <PaddedSectionTitle>Kontak</PaddedSectionTitle>
      <TextField
        label="No. WhatsApp (bila beda dari telepon)"
        type="tel"
        placeholder={phone || '0812-3456-7890'}
        slotProps={{ inputLabel: { shrink: true }, htmlInput: { 'data-testid': 'pp-wa' } }}
        {...form.text('whatsapp', {
          help: phone ? undefined : 'Kosong = tidak ada nomor yang tampil',
        })}
      />
      <TextField label="Instagram" slotProps={handle('pp-ig')} {...link('instagram')} />
      <TextField label="TikTok" slotProps={handle('pp-tiktok')} {...link('tiktok')} />
      <TextField
        label="Website"
        type="url"
        placeholder="https://…"
        slotProps={{ htmlInput: { 'data-testid': 'pp-web' } }}
        {...link('website')}
        {...form.checked('social', false)}
      />
    </>
  )
}

/**
 * A closure is just its last day: a date in `tempClosedUntil` means closed until then, null means
 * open. The date tile is not a text field, so `CheckedChoice` gives it a place for the error.
 */
function ClosedForNow({ form }: { form: ProfileForm }) {
  const { values, set, checked } = form
  // Decides the label, the button to open again and the note field together. Setting it to null
  // takes all of that back in one step.
  const { tempClosedUntil: day } = values
  // The tile is given 0 days back and 366 ahead, so that a closure cannot end in the past and a
  // full leap year still fits. The note stands outside `CheckedChoice` because it is a field of
  // its own and shows its own errors.
  return (
    <>
      <CheckedChoice {...checked('tempClosedUntil', false)}>
        <PaddedSectionTitle
          trailing={
            day && (
              <Button onClick={() => set({ tempClosedUntil: null })} data-testid="pp-open-again">
                Buka lagi
              </Button>
            )
          }
        >
          Tutup sementara
        </PaddedSectionTitle>
        <Card>
          <DateFieldTile
            icon={EventBusy}
            label={day ? 'Tutup s/d' : 'Tidak tutup'}
            placeholder="Ketuk untuk memilih hari terakhir tutup"
            day={day}
            daysBack={0}
            daysAhead={366}
            onChange={(tempClosedUntil) => set({ tempClosedUntil })}
            testId="pp-closed-until"
          />
        </Card>
      </CheckedChoice>
      {day && (
        <TextField
          label="Catatan"
          placeholder="mis. Libur Lebaran"
          slotProps={{
            htmlInput: { maxLength: limits.tempClosedNoteMax, 'data-testid': 'pp-closed-note' },
          }}
          {...form.text('tempClosedNote')}
        />
      )}
    </>
  )
}
