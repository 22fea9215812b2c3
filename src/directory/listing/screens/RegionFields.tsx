/*
 * Edits the country and the region in the profile form. The form holds the chosen values, while
 * the component itself keeps only whether the country dialog is open. A new country clears what
 * hung on the old one; a picked search result writes the whole region in one step, and the label
 * below is then built from the form again.
 */
import { Box, Button, Typography } from '@mui/material'
import { useState } from 'react'
import { PaddedSectionTitle } from '../../../ui/rows'
import { isIndonesiaCode } from '../../../values/country'
import type { Country } from '../../regions/api'
import { CountryPickerDialog } from '../../regions/screens/CountryPickerDialog'
import { RegionSearchField } from '../../regions/screens/RegionSearchField'
import { regionLine } from '../customer-card'
import { CheckedChoice } from './CheckedChoice'
import { ChosenRegion } from './ChosenRegion'
import type { ProfileForm } from './DirectoryProfileScreen'

/**
 * Spread into the form so that no level of an old region, nor its timezone, outlives a change of
 * country.
 */
const noRegion = { region: null, city: null, area: null, subarea: null, timezone: null }

/** The district in which the building stands, found by its name. */
export function RegionFields({ form }: { form: ProfileForm }) {
  const { values, set, checked } = form
  const { countryCode, countryName, timezone } = values
  const [isPicking, setPicking] = useState(false)
  const chooseCountry = ({ code, name }: Country) => {
    // Picking the same country again must leave region and service areas as they are.
    if (code === countryCode) return
    // Service areas go too, since they are codes or ids of regions in the old country.
    set({ ...noRegion, countryCode: code, countryName: name, serviceAreas: [] })
    form.unmark()
  }
  const label = regionLine(values)
  // The search field is keyed by country, so a change mounts it anew without its former state.
  // Levels that a pick lacks become null instead of keeping the earlier value.
  return (
    <div>
      <PaddedSectionTitle>Wilayah</PaddedSectionTitle>
      <Box sx={{ display: 'flex', alignItems: 'center', pb: 1 }}>
        <Typography sx={{ flex: 1 }}>Negara: {countryName}</Typography>
        <Button onClick={() => setPicking(true)} data-testid="pp-country">
          Ganti negara
        </Button>
      </Box>
      <RegionSearchField
        key={countryCode}
        country={countryCode}
        testId="pp-region-search"
        onPick={({ region = null, city = null, area = null, subArea = null, timezone = null }) =>
          set({ countryCode, region, city, area, subarea: subArea, timezone })
        }
      />
      {label && (
        <ChosenRegion
          label={label}
          details={
            !isIndonesiaCode(countryCode) &&
            (timezone ? `Zona waktu: ${timezone}` : 'Zona waktu belum diketahui')
          }
          testId="pp-region-chosen"
        />
      )}
      {(['countryCode', 'region', 'city', 'area', 'subarea'] as const).map((field) => (
        <CheckedChoice key={field} {...checked(field, false)} />
      ))}
      {isPicking && (
        <CountryPickerDialog onPick={chooseCountry} onClose={() => setPicking(false)} />
      )}
    </div>
  )
}
