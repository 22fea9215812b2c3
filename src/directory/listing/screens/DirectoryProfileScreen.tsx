/*
 * Edits the public listing of one building, whose id comes from the route. The profile is loaded
 * first, then a single form holds all that is typed, and the sections below read from it and write
 * to it, so the preview card changes while somebody types. Saving turns the form back into a
 * listing and sends it along with the address; on success the screen goes back. A refused save may
 * concern a field in the folded part, which is then opened first.
 */
import ExpandLess from '@mui/icons-material/ExpandLess'
import ExpandMore from '@mui/icons-material/ExpandMore'
import Save from '@mui/icons-material/Save'
import { Box, Button, Card, CardContent, TextField, Typography } from '@mui/material'
import { useState } from 'react'
import { flushSync } from 'react-dom'
import { useParams } from 'react-router'
import { OpeningHoursButton } from '../../../admin/locations/screens/OpeningHoursButton'
import { SwitchRow } from '../../../ui/choice-rows'
import { useFreshCore } from '../../../ui/core'
import { FacilityChips } from '../../../ui/FacilityChips'
import { useForm } from '../../../ui/form'
import { Loaded } from '../../../ui/Loaded'
import { Page, useGoBack } from '../../../ui/Page'
import { PageForm } from '../../../ui/PageForm'
import { PaddedSectionTitle } from '../../../ui/rows'
import { dayTimeText } from '../../../values/days'
import { storeCategoryOptions } from '../../categories/store-categories'
import { PublicPricesSection } from '../../public-prices/screens/PublicPricesSection'
import { customerCard } from '../customer-card'
import type { DirectoryProfile } from '../directory-profile'
import {
  isDetailRefused,
  type ListingForm,
  listingForm,
  type PointForm,
  pointText,
  readListingForm,
} from '../listing-form'
import type { PendingPointProposal } from '../pending-point'
import { CategoryFields } from './CategoryFields'
import { CheckedChoice } from './CheckedChoice'
import { ConsentText } from './ConsentText'
import { CustomerCardPreview } from './CustomerCardPreview'
import { DirectoryStatusCard } from './DirectoryStatusCard'
import { MapPointFields } from './MapPointFields'
import { PendingPointCard } from './PendingPointCard'
import { ProfileDetails } from './ProfileDetails'
import { RegionFields } from './RegionFields'
import { ReviewCard } from './ReviewCard'

/**
 * The form type that the sections share. CategoryFields, ExtraTypes and ProfileDetails take it
 * with `import type`, which is erased when compiled, so importing it back from here makes no cycle
 * at run time.
 */
export type ProfileForm = ReturnType<typeof useForm<ListingForm, boolean>>

/**
 * React Router looks for the name `Component` in lazily loaded route modules, so keep it when the
 * screen is renamed.
 */
export function Component() {
  // The route must have an `id` parameter; the `!` only tells the type checker so and checks
  // nothing at run time.
  const id = useParams().id!
  const profile = useFreshCore((core) => core.listing.profile, id)
  return (
    <Page title="Tampil di aplikasi pelanggan" width={720}>
      <Loaded from={profile}>{(view) => <ProfileEditor id={id} profile={view} />}</Loaded>
    </Page>
  )
}

/**
 * Stands apart from `Component` because its form takes its starting values from the profile, which
 * must have been loaded by then.
 */
function ProfileEditor({ id, profile }: { id: string; profile: DirectoryProfile }) {
  // When a pending point is taken, it is also written into this form through `sentPoint`.
  // Otherwise the form would still hold the old location, and a later save would send that one.
  const { listing, address, wasListed, pendingPoint, status } = profile
  const goBack = useGoBack()
  // While this is false the extra fields are not merely hidden but not rendered at all, so the
  // form could not lead to one of them.
  const [isDetailed, setDetailed] = useState(false)
  // The id is part of the draft's name, so two buildings do not share one draft.
  const form = useForm(listingForm(listing, address), {
    draft: `directory/${id}`,
    // `readListingForm` also gets the stored listing, not just what was typed. The address is no
    // part of its result and travels as an argument of its own.
    save: async (core, typed) => {
      try {
        return await core.listing.save(id, readListingForm(typed, listing), typed.address)
      } catch (error) {
        // At once, so that the form can lead to the field.
        if (isDetailRefused(error)) flushSync(() => setDetailed(true))
        // The form has to learn of the failure in either case. Without this line the promise would
        // be fulfilled with undefined, as if the save had gone through.
        throw error
      }
    },
    // Saving without a change counts as done as well and only gets a different text.
    doneText: (isChanged) => (isChanged ? 'Profil peta disimpan' : 'Tidak ada perubahan'),
    onSaved: goBack,
  })
  const { values, set, checked } = form
  // `values.listed` follows the switch, `wasListed` comes with the loaded profile. A building that
  // was listed and is just being switched off therefore keeps its status card, and so does one
  // that still has an address online. The card is left out only when none of the three holds.
  const hasStatus = values.listed || wasListed || status.url !== null
  return (
    <PageForm form={form} submit="Simpan" icon={Save} testId="pp-save" spacing={2}>
      {profile.needsReview && <ReviewCard locationId={id} />}
      {profile.hasSeveralOutlets && <Typography>Outlet: {profile.outletName}</Typography>}
      {pendingPoint && (
        <PendingPointCard
          proposal={pendingPoint}
          onDecided={(isTaken) => isTaken && set(sentPoint(pendingPoint))}
        />
      )}
      <ListingSwitch profile={profile} form={form} />
      <CustomerCardPreview {...customerCard(profile, values)} />
      {profile.mayChangeHours && (
        <OpeningHoursButton locationId={id} openingHoursJson={profile.openingHoursJson} />
      )}
      {hasStatus && <DirectoryStatusCard status={status} />}

      <PaddedSectionTitle>Wajib untuk tampil</PaddedSectionTitle>
      <CategoryFields form={form} />
      <RegionFields form={form} />
      <TextField
        label="Alamat"
        placeholder="Jalan, nomor, RT/RW"
        multiline
        slotProps={{ htmlInput: { 'data-testid': 'pp-address' } }}
        {...form.text('address')}
      />
      <PaddedSectionTitle>Titik lokasi</PaddedSectionTitle>
      <MapPointFields
        value={values}
        onChange={({ location, fix }) => set({ location, fix })}
        country={values.countryCode}
        emptyHelp="Di Google Maps: tekan lama lokasi outlet → salin koordinat, atau Bagikan → Salin link"
        showsPoint
        checked={checked('location', false)}
        testIds={{ point: 'pp-point', check: 'pp-check-map', gps: 'pp-gps' }}
      />
      <PaddedSectionTitle>Cara melayani</PaddedSectionTitle>
      <CheckedChoice {...checked('serviceModes', false)}>
        <FacilityChips
          options={storeCategoryOptions('serviceModes')}
          chosen={values.serviceModes}
          onChange={(serviceModes) => set({ serviceModes })}
          testId="pp-mode"
        />
      </CheckedChoice>
      {profile.mayChoosePrices && (values.listed || wasListed) && <PublicPricesSection />}

      <Button
        fullWidth
        startIcon={isDetailed ? <ExpandLess /> : <ExpandMore />}
        aria-expanded={isDetailed}
        onClick={() => setDetailed(!isDetailed)}
        data-testid="pp-more"
      >
        {isDetailed
          ? 'Sembunyikan isian tambahan'
          : 'Lengkapi profil (nama tampil, kontak, fasilitas, …)'}
      </Button>
      {isDetailed && <ProfileDetails form={form} profile={profile} />}
    </PageForm>
  )
}

/** Staff stood there with their phone: it counts as a position, not as typed. */
const sentPoint = (point: PendingPointProposal): PointForm => ({
  location: pointText(point),
  fix: {
    latitudeE6: point.latitudeE6,
    longitudeE6: point.longitudeE6,
    accuracy: point.accuracyM,
  },
})

/**
 * The switch for the map, together with the consent text, so that what becomes public can be read
 * next to it. Nothing is published by the tap itself: it changes the form, and the save does the
 * rest.
 */
function ListingSwitch({ profile, form }: { profile: DirectoryProfile; form: ProfileForm }) {
  // `listedAt` is the loaded time and not that of the tap: switching off and on again before
  // saving shows the same time as before.
  const { switchOnBlocker, listedAt } = profile
  const { listed } = form.values
  // A blocker stops only switching on. If `listed` is true and there is a blocker, the switch
  // still works; once it is off, `isFixed` becomes true and the switch gets no handler any more.
  const isFixed = !listed && switchOnBlocker !== undefined
  // Sets the value first and then clears the marks, for which fields are needed depends on whether
  // the building is to be listed.
  const change = (next: boolean) => {
    form.set({ listed: next })
    // What is missing for the map matters no more, or anew.
    form.unmark()
  }
  return (
    <Card>
      <CardContent sx={{ display: 'grid', gap: 1, '&:last-child': { pb: 2 } }}>
        <CheckedChoice {...form.checked('listed', false)}>
          <Box sx={{ display: 'grid' }}>
            <SwitchRow
              label="Tampilkan di peta Dravio"
              checked={listed}
              onChange={isFixed ? undefined : change}
              testId="pp-listed"
            />
          </Box>
        </CheckedChoice>
        <ConsentText testId="pp-consent-text" />
        {switchOnBlocker && (
          <Typography variant="body2" color="textSecondary" data-testid="pp-owner-only">
            {switchOnBlocker}
          </Typography>
        )}
        {listed && listedAt && (
          <Typography variant="body2">Dinyalakan {dayTimeText(listedAt)}</Typography>
        )}
      </CardContent>
    </Card>
  )
}
