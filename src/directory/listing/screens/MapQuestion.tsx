/*
 * Asks during setup whether the business should be on the public map and, after a yes, for group,
 * types, region, point and ways of serving. The caller owns the whole `SetupListingForm`; an
 * answer produces a new copy of it through `onChange`. Problems are passed to the `checked` of the
 * surrounding form, which returns the props that mark the field. Only the group and an unreadable
 * point are reported that way, because the rest may be filled in later.
 */
import Search from '@mui/icons-material/Search'
import { Box, RadioGroup, Typography } from '@mui/material'
import { RadioRow } from '../../../ui/choice-rows'
import { FacilityChips } from '../../../ui/FacilityChips'
import { PaddedSectionTitle } from '../../../ui/rows'
import { SelectField } from '../../../ui/SelectField'
import { appIdentity } from '../../../values/identity'
import {
  storeCategoryGroupOptions,
  storeCategoryLabel,
  storeCategoryOptions,
} from '../../categories/store-categories'
import { RegionSearchField } from '../../regions/screens/RegionSearchField'
import { typedPoint } from '../listing-form'
import { type SetupListingForm, withGroup } from '../setup-form'
import { ChosenRegion } from './ChosenRegion'
import { ConsentText } from './ConsentText'
import { MapPointFields } from './MapPointFields'
import { TypePickerButton } from './TypePickerButton'

interface MapQuestionProps {
  value: SetupListingForm
  /**
   * Expects the complete form. The handlers spread `value` first, so that one answer does not wipe
   * out the others.
   */
  onChange: (listing: SetupListingForm) => void
  /** Of the form in which the question stands. */
  checked: (
    name: string,
    problem: string | false | undefined,
  ) => { name: string; error: boolean; helperText: string | false | undefined }
}

/**
 * Used as the heading and as the accessible name of the radio group, so both say the same.
 */
const question = 'Ingin promosi Gratis dan display usaha kamu di peta?'

/** Whether a new house is shown on the public map, and the least that this takes. */
export function MapQuestion({ value, onChange, checked }: MapQuestionProps) {
  // Only `wanted` changes with the radio. Whoever goes from yes to later and back finds the group,
  // region and point as they were.
  const answer = value.wanted ? 'yes' : 'later'
  return (
    <>
      <PaddedSectionTitle>
        <span data-testid="map-step-title">{question}</span>
      </PaddedSectionTitle>
      <ConsentText />
      <RadioGroup
        aria-label={question}
        value={answer}
        onChange={(_, next) => onChange({ ...value, wanted: next === 'yes' })}
      >
        <RadioRow value="yes" label="Ya, tampilkan" testId="map-yes" />
        <RadioRow
          value="later"
          label="Nanti saja"
          hint="Bisa dinyalakan kapan saja di Pengaturan → Profil kos & kuitansi"
          testId="map-later"
        />
      </RadioGroup>
      {value.wanted && <MapAnswers value={value} onChange={onChange} checked={checked} />}
    </>
  )
}

/**
 * Rendered only while the answer is yes. After "Nanti saja" its calls to `checked` no longer
 * happen, so a missing group is not reported for a business that stays off the map.
 */
function MapAnswers({ value, onChange, checked }: MapQuestionProps) {
  // A new group goes through `withGroup`, which also gets the app's own business type, and not
  // through a plain spread like the other answers. A region is stored as the search hands it over
  // and goes back to null when it is removed.
  const { group, region, serviceModes } = value
  // Read with the same country as in the fields below, so both agree on whether the text is a
  // point. An empty field is no problem; only text that was read and refused is passed on as one.
  const point = typedPoint(value.location, 'ID')
  return (
    <>
      <SelectField
        label="Kategori usaha"
        prompt="Pilih kategori"
        options={storeCategoryGroupOptions}
        value={group ?? ''}
        onChange={({ target }) =>
          onChange(withGroup(value, target.value, appIdentity.businessType))
        }
        testId="map-group"
        {...checked('map-group', !group && 'Pilih kategori, atau pilih "Nanti saja"')}
      />
      {group && <TypeChoice group={group} value={value} onChange={onChange} />}
      <PaddedSectionTitle>Wilayah</PaddedSectionTitle>
      <div>
        <RegionSearchField
          country="ID"
          testId="map-region-search"
          onPick={(pick) => onChange({ ...value, region: pick })}
        />
        {region && (
          <ChosenRegion
            label={region.label}
            onRemove={() => onChange({ ...value, region: null })}
            testId="map-region-chosen"
          />
        )}
      </div>
      <PaddedSectionTitle>Titik lokasi</PaddedSectionTitle>
      <MapPointFields
        value={value}
        onChange={({ location, fix }) => onChange({ ...value, location, fix })}
        country="ID"
        emptyHelp='Sedang di kos? Tekan "Pakai lokasi saat ini". Boleh dikosongkan dan diisi nanti.'
        checked={checked('map-point', point && !point.ok && point.message)}
        testIds={{ point: 'map-point', check: 'map-check', gps: 'map-gps' }}
      />
      <PaddedSectionTitle>Cara melayani</PaddedSectionTitle>
      <FacilityChips
        options={storeCategoryOptions('serviceModes')}
        chosen={serviceModes}
        onChange={(modes) => onChange({ ...value, serviceModes: modes })}
        testId="map-mode"
      />
      <Typography variant="body2" color="textSecondary">
        Yang belum lengkap bisa diisi nanti. Usaha tampil di peta setelah kategori, wilayah, dan
        titik lokasi terisi.
      </Typography>
    </>
  )
}

/**
 * `group` comes as its own prop because `value.group` may be empty, and the caller has already
 * ruled that out. The line about a missing type hangs on the list alone and does not pass through
 * `checked`: it stands there as soon as a group has no types, and goes with the first one picked.
 */
const TypeChoice = ({
  group,
  value,
  onChange,
}: Omit<MapQuestionProps, 'checked'> & { group: string }) => (
  <div>
    {value.types.map((code) => (
      <Typography key={code} data-testid={`map-type-${code}`}>
        {storeCategoryLabel(code)}
      </Typography>
    ))}
    {value.types.length === 0 && (
      <Typography variant="body2" color="error" data-testid="map-types-empty">
        Pilih minimal satu jenis usaha
      </Typography>
    )}
    <Box sx={{ pt: 1 }}>
      <TypePickerButton
        group={group}
        types={value.types}
        onPick={(types) => onChange({ ...value, types })}
        startIcon={<Search />}
        testId="map-pick-types"
      >
        {value.types.length === 0 ? 'Pilih jenis usaha' : 'Ubah jenis'}
      </TypePickerButton>
    </Box>
  </div>
)
