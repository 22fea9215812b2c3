/*
 * Sets up a new store from one form: business data, the way it is run, its place on the map, the
 * owner's account and consent to the terms. The choices and the list of prepared items come from
 * the core, and the form is drawn once they are loaded. On submit the values are split into store
 * data, mode and map listing for createStore. The text that createStore returns becomes the
 * closing message.
 */
import {
  Card,
  CardContent,
  Checkbox,
  FormControlLabel,
  RadioGroup,
  TextField,
  Typography,
} from '@mui/material'
import { isDirectoryExcludedType } from '../../../directory/categories/store-categories'
import { MapQuestion } from '../../../directory/listing/screens/MapQuestion'
import { newSetupListing, readSetupListing } from '../../../directory/listing/setup-form'
import { RadioRow } from '../../../ui/choice-rows'
import { useCore } from '../../../ui/core'
import { required, useForm } from '../../../ui/form'
import { Loaded } from '../../../ui/Loaded'
import { OutsideLink } from '../../../ui/OutsideLink'
import { Page } from '../../../ui/Page'
import { PageForm } from '../../../ui/PageForm'
import { PinField } from '../../../ui/PinField'
import { PaddedSectionTitle } from '../../../ui/rows'
import { phoneProblem, pinProblem, usernameProblem } from '../../../values/account-rules'
import { appIdentity, privacyUrl, termsUrl } from '../../../values/identity'

/**
 * Decided once for the whole app, from its business type. It steers two places that must agree:
 * whether the map question is shown, and whether a listing is sent on saving. Without the
 * question, createStore gets undefined instead of answers nobody gave.
 */
const isForMap = !isDirectoryExcludedType(appIdentity.businessType)
/**
 * The starting answers for the map question, fitted to the business type. They are part of the
 * form's values even when the question isn't shown.
 */
const usualListing = newSetupListing(appIdentity.businessType)

/**
 * Exported under the name that the router's lazy routes expect, like the other screens. The form
 * is created here, outside Loaded, because its starting values don't depend on the loaded choices.
 */
export function Component() {
  const choices = useCore((core) => core.signIn.setupChoices)
  // The mode starts as SEDERHANA, written out here rather than taken from the choices. It has to
  // match a code among the loaded kosModes, or no radio button would be selected at first.
  const form = useForm(
    {
      name: '',
      address: '',
      phone: '',
      kosMode: 'SEDERHANA',
      map: usualListing,
      ownerName: '',
      username: '',
      pin: '',
      repeatedPin: '',
      ownerPhone: '',
      agreed: false,
    },
    {
      draft: 'store',
      // Takes apart what createStore wants separately. The consent and the repeated PIN serve the
      // form alone and are left out; mode and map become arguments of their own. What remains in
      // store is name, address, phone, ownerName, username, pin and ownerPhone, so a field added
      // to the form lands there unless it is named here.
      save: (core, { agreed, repeatedPin, kosMode, map, ...store }) =>
        core.signIn.createStore(store, kosMode, isForMap ? readSetupListing(map) : undefined),
      // createStore may give no text, and then the message is empty.
      doneText: (listingText) => listingText ?? '',
    },
  )
  // Mode and map answers are changed only while the form isn't busy, so what is on screen stays
  // what was sent. Until agreed is true, the form is given a text that says what is missing.
  const { values } = form

  return (
    <Page title="Buat toko baru" width={760}>
      <Loaded from={choices}>
        {({ kosModes, prepared }) => (
          <PageForm
            form={form}
            submit="Buat toko"
            missing={!values.agreed && 'Setujui Syarat Layanan di atas dulu'}
            testId="create-store"
            spacing={2}
          >
            <PaddedSectionTitle>Data usaha</PaddedSectionTitle>
            <TextField
              label={appIdentity.businessNameLabel}
              autoCapitalize="words"
              {...form.text('name', { check: required })}
            />
            <TextField label="Alamat (opsional)" multiline minRows={2} {...form.text('address')} />
            <TextField
              label="No. HP / WhatsApp toko (opsional)"
              type="tel"
              {...form.text('phone')}
            />

            <PaddedSectionTitle>Kos Anda dikelola bagaimana?</PaddedSectionTitle>
            <RadioGroup
              aria-label="Kos Anda dikelola bagaimana?"
              value={values.kosMode}
              onChange={(_, kosMode) => !form.busy && form.set({ kosMode })}
            >
              {kosModes.map(({ code, label, subtitle }) => (
                <RadioRow
                  key={code}
                  value={code}
                  label={label}
                  hint={subtitle}
                  testId={`setup-${code}`}
                />
              ))}
            </RadioGroup>

            {isForMap && (
              <MapQuestion
                value={values.map}
                onChange={(map) => !form.busy && form.set({ map })}
                checked={form.checked}
              />
            )}

            <PaddedSectionTitle>Akun Pemilik</PaddedSectionTitle>
            <TextField
              label="Nama pemilik"
              autoCapitalize="words"
              {...form.text('ownerName', { check: required })}
            />
            <TextField
              label="Username"
              autoCapitalize="none"
              autoComplete="username"
              {...form.text('username', {
                // Judged as it would look trimmed and in lower case, so ' Sari ' is checked as
                // 'sari' and isn't refused for its capital or spaces. The field keeps what was
                // typed.
                check: (text) => usernameProblem(text.trim().toLowerCase()),
                help: '3–32 huruf kecil/angka, mis. sari',
              })}
            />
            <PinField label="PIN (4–8 angka)" {...form.secret('pin', { check: pinProblem })} />
            <PinField
              label="Ulangi PIN"
              {...form.secret('repeatedPin', {
                // Compares with the first PIN as it is now, so changing that one later makes the
                // pair differ again. Equal PINs give false, which means no problem.
                check: (pin) => pin !== values.pin && 'PIN tidak sama',
                help: 'Catat PIN ini. Tanpa PIN, data kos tidak bisa dibuka lagi.',
              })}
            />
            <TextField
              label="No. HP pemilik (opsional)"
              type="tel"
              {...form.text('ownerPhone', {
                check: phoneProblem,
                help: 'Untuk Akun Dravio. Login tetap dengan PIN.',
              })}
            />

            <Card>
              <CardContent>
                <Typography variant="subtitle1" component="h2" gutterBottom>
                  {appIdentity.preparedItemsHeading}
                </Typography>
                {prepared.map((line) => (
                  <Typography key={line} variant="body2">
                    • {line}
                  </Typography>
                ))}
              </CardContent>
            </Card>

            <FormControlLabel
              data-testid="terms-accept"
              control={
                <Checkbox
                  checked={values.agreed}
                  onChange={(_, agreed) => form.set({ agreed })}
                  slotProps={{ input: { 'data-testid': 'terms-accept-box' } as object }}
                />
              }
              label={
                <>
                  Saya sudah membaca dan menyetujui{' '}
                  <OutsideLink href={termsUrl}>Syarat Layanan</OutsideLink> dan{' '}
                  <OutsideLink href={privacyUrl}>Kebijakan Privasi</OutsideLink> Dravio
                </>
              }
            />
          </PageForm>
        )}
      </Loaded>
    </Page>
  )
}
