/*
 * Lets a person tick kinds of facilities and add them to one building. The chosen building decides
 * which kinds count as present: those show as ticked and locked, and changing the building works
 * this out anew. The ticks live in the form apart from that, so they outlast a change of building.
 * Saving hands the ticked kinds and the building to the core and then closes the dialog.
 */
import { Box, Checkbox, FormControlLabel, Stack, Typography } from '@mui/material'
import { FormDialog } from '../../../ui/FormDialog'
import { useForm } from '../../../ui/form'
import { SelectField } from '../../../ui/SelectField'
import type { FacilityChoices } from '../facility-list'
import { facilityKindIcon } from './facility-icons'

interface AddFacilitiesDialogProps {
  choices: FacilityChoices
  onClose: () => void
}

export function AddFacilitiesDialog({ choices, onClose }: AddFacilitiesDialogProps) {
  const { buildings, firstBuildingId, templates, present } = choices
  const form = useForm(
    { locationId: firstBuildingId, kinds: [] as string[] },
    {
      save: (core, { kinds, locationId }) => core.facilities.add(kinds, locationId),
      doneText: 'Fasilitas ditambahkan',
      onSaved: onClose,
    },
  )
  const { locationId, kinds } = form.values
  // Compares the building as well as the kind: GAS in one building doesn't lock GAS in another.
  const isThere = (kind: string) =>
    present.some((facility) => facility.locationId === locationId && facility.kind === kind)
  // Builds a new array each time instead of changing the one held by the form.
  const toggle = (kind: string) =>
    form.set({
      kinds: kinds.includes(kind) ? kinds.filter((other) => other !== kind) : [...kinds, kind],
    })
  // The submit button is off while nothing is ticked too, as every is true for an empty list. With
  // GAS and GALON ticked and only GAS present, it stays on.
  return (
    <FormDialog
      form={form}
      title="Tambah fasilitas"
      submit="Tambah"
      testId="ftpl-ok"
      disabled={kinds.every(isThere)}
      onClose={onClose}
    >
      {buildings.length > 1 && (
        <SelectField label="Gedung" options={buildings} {...form.text('locationId')} />
      )}
      <Stack>
        {templates.map(({ kind, name }) => (
          <FormControlLabel
            key={kind}
            control={<Checkbox checked={isThere(kind) || kinds.includes(kind)} />}
            label={<KindLabel kind={kind} name={name} isThere={isThere(kind)} />}
            disabled={isThere(kind)}
            onChange={() => toggle(kind)}
            data-testid={`ftpl-${kind}`}
            sx={{ minHeight: 48 }}
          />
        ))}
      </Stack>
    </FormDialog>
  )
}

function KindLabel({ kind, name, isThere }: { kind: string; name: string; isThere: boolean }) {
  const Icon = facilityKindIcon(kind)
  return (
    <Box sx={{ display: 'flex', alignItems: 'center', gap: 1.5, py: 0.5 }}>
      <Icon />
      <div>
        {name}
        {isThere && <Typography variant="body2">Sudah ada</Typography>}
      </div>
    </Box>
  )
}
