/*
 * Lets the owner add and remove the regions served, up to a limit from the catalogue. The form
 * keeps only codes or ids; the names to show are gathered separately, from core and from picks
 * made since the component was mounted. Adding starts at the chips, passes through the picker
 * dialog and ends in the form.
 */
import { Typography } from '@mui/material'
import { useState } from 'react'
import { directoryCatalog } from '../../../catalog/directory-catalog'
import { useCore } from '../../../ui/core'
import { showSnack } from '../../../ui/snackbar'
import { isIndonesiaCode } from '../../../values/country'
import { type RegionPick, smallestRegion } from '../../regions/region-pick'
import { ServiceAreaPickerDialog } from '../../regions/screens/ServiceAreaPickerDialog'
import { CheckedChoice } from './CheckedChoice'
import { ChosenChips } from './ChosenChips'
import type { ProfileForm } from './DirectoryProfileScreen'

const most = directoryCatalog.storeCategories.limits.serviceAreasMax

/** Cities and districts to which the house comes. */
export function ServiceAreas({ form }: { form: ProfileForm }) {
  const { countryCode, serviceAreas: areas } = form.values
  const isHere = isIndonesiaCode(countryCode)
  const [isPicking, setPicking] = useState(false)
  // Names by area, remembered from the dialog because the form stores none. They are lost on
  // unmount.
  const [picked, setPicked] = useState<Record<string, string>>({})
  // Core is asked for names only within Indonesia; elsewhere it gets an empty list. Later spreads
  // win, so a name just picked replaces a looked-up one. An area without a name shows its code in
  // Indonesia, and elsewhere the first six characters of its id: abcdef12 reads "Area abcdef…".
  const labels = { ...useCore((core) => core.regions.labels, isHere ? areas : []).data, ...picked }

  // A full list answers with a message instead of opening the dialog.
  const startPicking = () =>
    areas.length < most ? setPicking(true) : showSnack(`Area layanan maksimal ${most}`)
  const add = (pick: RegionPick) => {
    const smallest = smallestRegion(pick)
    // Regions in Indonesia are kept by code, others by id. The choice must match the lookup of
    // labels above.
    const area = isHere ? smallest?.code : smallest?.id
    // A pick without such a key, or one already in the list, changes nothing, so areas stay unique
    // and can serve as chip values.
    if (!area || areas.includes(area)) return
    form.set({ serviceAreas: [...areas, area] })
    setPicked({ ...picked, [area]: pick.label })
  }
  return (
    <CheckedChoice {...form.checked('serviceAreas', false)}>
      <Typography sx={{ fontWeight: 600 }}>
        Area layanan ({areas.length}/{most})
      </Typography>
      <Typography variant="body2" color="textSecondary" gutterBottom>
        Kota / kecamatan yang dilayani. Pelanggan di dalam jarak atau area ini bisa memesan.
      </Typography>
      <ChosenChips
        chosen={areas.map((area) => ({
          value: area,
          label: labels[area] ?? (isHere ? area : unknownArea(area)),
        }))}
        onRemove={(area) => form.set({ serviceAreas: areas.filter((other) => other !== area) })}
        testId="pp-area"
        add={{ label: 'Tambah area', onClick: startPicking, testId: 'pp-add-area' }}
      />
      {isPicking && (
        <ServiceAreaPickerDialog
          country={countryCode}
          onPick={add}
          onClose={() => setPicking(false)}
        />
      )}
    </CheckedChoice>
  )
}

/** Only the cloud knows what regions of other countries are called. */
const unknownArea = (id: string) => `Area ${id.slice(0, 6)}…`
