/*
 * Lets the writer choose whom an announcement reaches, without state of its own: each tap goes
 * through set into the values of the form. The kind of target decides which chips appear, and the
 * building limits the floors and rooms on offer. Changing the kind leaves the other choices as
 * they are, so going back finds them again.
 */
import { Box } from '@mui/material'
import { ChoiceChip } from '../../../ui/ChoiceChip'
import { OptionChips } from '../../../ui/OptionChips'
import { PaddedSectionTitle } from '../../../ui/rows'
import type { AnnouncementForm, AnnouncementInput } from '../announcement-form'

interface RecipientsProps {
  choices: AnnouncementForm
  values: AnnouncementInput
  set: (changes: Partial<AnnouncementInput>) => void
}

/** Everybody, a building, or some floors or rooms of one. */
export function Recipients({ choices, values, set }: RecipientsProps) {
  const { targetKind, locationId, floors, unitIds } = values
  // Without buildings locationId is null, which matches just the rooms that have no building.
  const rooms = choices.rooms.filter((room) => room.locationId === locationId)
  // The buildings appear only if there are several. Tapping the chosen one again changes nothing;
  // otherwise it would empty the picked floors and rooms. Floors are taken from the rooms without
  // repeats: rooms on 1, 1 and 2 give the chips 1 and 2.
  return (
    <>
      <PaddedSectionTitle>Untuk siapa</PaddedSectionTitle>
      <OptionChips
        options={choices.targets}
        value={targetKind}
        onChange={(kind) => set({ targetKind: kind })}
        testId="ann-target"
      />
      {targetKind !== 'ALL' && choices.buildings.length > 1 && (
        <Box sx={{ pt: 2 }}>
          <OptionChips
            options={choices.buildings}
            value={locationId}
            // What was chosen belongs to the building before.
            onChange={(id) => id !== locationId && set({ locationId: id, floors: [], unitIds: [] })}
            testId="ann-building"
          />
        </Box>
      )}
      {targetKind === 'FLOOR' && (
        <Box sx={chips}>
          {[...new Set(rooms.map(({ floor }) => floor))].map((floor) => (
            <ChoiceChip
              key={floor}
              label={`Lantai ${floor}`}
              chosen={floors.includes(floor)}
              onClick={() => set({ floors: toggled(floors, floor) })}
              testId={`ann-floor-${floor}`}
            />
          ))}
        </Box>
      )}
      {targetKind === 'UNITS' && (
        <Box sx={chips}>
          {rooms.map(({ id, code }) => (
            <ChoiceChip
              key={id}
              label={code}
              chosen={unitIds.includes(id)}
              onClick={() => set({ unitIds: toggled(unitIds, id) })}
              testId={`ann-unit-${id}`}
            />
          ))}
        </Box>
      )}
    </>
  )
}

/**
 * Gives a new list and leaves the old one alone: toggling 2 turns [1, 2] into [1], and [1] into
 * [1, 2].
 */
const toggled = <Item,>(list: readonly Item[], item: Item) =>
  list.includes(item) ? list.filter((other) => other !== item) : [...list, item]

const chips = { display: 'flex', flexWrap: 'wrap', gap: 1, pt: 2 }
