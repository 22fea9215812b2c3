/*
 * Shows the store's profile and tax settings as one form. The page loads the profile view and
 * passes its parts to ProfileEditor, which starts a form from the saved values. Text fields are
 * bound through form.text, while switches and chips read form.values and write back with form.set.
 * Nothing reaches the core until the form is submitted through saveProfile.
 */
import { Box, InputAdornment, TextField, Typography } from '@mui/material'
import { PublicProfileTile } from '../../../directory/listing/screens/PublicProfileTile'
import type { ProfileForm } from '../../../store/business-profile'
import { SwitchRow } from '../../../ui/choice-rows'
import { useFreshCore } from '../../../ui/core'
import { required, useForm } from '../../../ui/form'
import { Loaded } from '../../../ui/Loaded'
import { OptionChips } from '../../../ui/OptionChips'
import { Page, useGoBack } from '../../../ui/Page'
import { PageForm } from '../../../ui/PageForm'
import { appIdentity } from '../../../values/identity'
import { rupiahText } from '../../../values/money'
import type { InviteLineView } from '../invite-line'
import { InviteLineSwitch } from './InviteLineSwitch'

/**
 * A value of 0 is falsy and so gets the words for no rounding; 500 is shown as a rupiah amount.
 */
const roundingChoices = [0, 100, 500, 1000].map((value) => ({
  value,
  label: value ? rupiahText(value) : 'Tidak dibulatkan',
}))

/**
 * The router's lazy import looks for an export with exactly this name, so renaming it would leave
 * the route without a screen.
 */
export function Component() {
  const profile = useFreshCore((core) => core.business.profile)
  return (
    <Page title="Profil toko & pajak" width={760}>
      <Loaded from={profile}>{(view) => <ProfileEditor {...view} />}</Loaded>
    </Page>
  )
}

/**
 * Hooks can't be called inside the callback given to Loaded, so the form lives in a component of
 * its own that gets the loaded values as props.
 */
function ProfileEditor({
  form: saved,
  inviteLine,
  outlet,
}: {
  form: ProfileForm
  inviteLine: InviteLineView
  /**
   * Undefined when no location row was found, and then the tile for the public profile is left
   * out. The lead inside it is undefined while the store has fewer than two active locations.
   */
  outlet: { id: string; lead: string | undefined } | undefined
}) {
  const goBack = useGoBack()
  const form = useForm(saved, {
    draft: 'profile',
    // Sends all the values at once, the switches and the rounding unit included, so one save
    // covers the whole page.
    save: (core, typed) => core.business.saveProfile(typed),
    doneText: 'Profil disimpan',
    onSaved: goBack,
  })
  const { values } = form
  return (
    <PageForm form={form} submit="Simpan" testId="profile-save" spacing={2}>
      {outlet && (
        <PublicProfileTile
          locationId={outlet.id}
          lead={outlet.lead}
          testId="profile-public-profile"
        />
      )}
      <TextField
        label={appIdentity.businessNameLabel}
        autoCapitalize="words"
        {...form.text('name', { check: required })}
      />
      <TextField label="Alamat" multiline minRows={2} {...form.text('address')} />
      <TextField label="No. HP / WhatsApp toko" type="tel" {...form.text('phone')} />
      <TextField label="Tulisan di bawah nota" {...form.text('receiptFooter')} />
      <InviteLineSwitch {...inviteLine} />
      <TextField
        label="Pajak (%)"
        placeholder="kosong = tanpa pajak"
        slotProps={{ htmlInput: { inputMode: 'decimal' } }}
        {...form.text('taxPercent')}
      />
      <SwitchRow
        label="Harga sudah termasuk pajak"
        checked={values.taxInclusive}
        onChange={(taxInclusive) => form.set({ taxInclusive })}
      />
      <Box role="group" aria-label="Pembulatan tunai">
        <Typography gutterBottom>Pembulatan tunai</Typography>
        <OptionChips
          options={roundingChoices}
          value={values.roundingUnit}
          onChange={(roundingUnit) => form.set({ roundingUnit })}
          testId="profile-rounding"
        />
      </Box>
      <SwitchRow
        label="Barang boleh dijual walau stok habis"
        hint="Stok jadi minus dan bisa dikoreksi nanti. Matikan agar penjualan ditolak saat stok tidak cukup."
        checked={values.allowNegativeStock}
        onChange={(allowNegativeStock) => form.set({ allowNegativeStock })}
      />
      <TextField
        label="Batas diskon kasir (%)"
        slotProps={{
          input: { endAdornment: <InputAdornment position="end">%</InputAdornment> },
          htmlInput: { inputMode: 'decimal', 'data-testid': 'profile-max-discount' },
        }}
        {...form.text('discountPercent', {
          help: 'Di atas batas ini kasir butuh username & PIN supervisor',
        })}
      />
    </PageForm>
  )
}
