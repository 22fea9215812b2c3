/*
 * Narrows a list to one floor. useFloors holds the choice and gives the items to show, and its
 * `bar` holds three of the props for FloorBar, to which the caller adds the label for all floors
 * and the test id.
 */
import { Box } from '@mui/material'
import { useState } from 'react'
import { FilterBar } from '../../../ui/FilterBar'

/** The floors of a list, in their order, and what stands on the chosen one. */
export function useFloors<Item extends { floor: number }>(items: readonly Item[]) {
  // Kept as text so that "all" fits beside the floors; floor 2 is compared as "2".
  const [chosen, setChosen] = useState('all')
  // Sorted as numbers, since the default sort compares texts and would put 10 before 2.
  const floors = [...new Set(items.map(({ floor }) => floor))].sort((a, b) => a - b)
  return {
    shown: items.filter(({ floor }) => chosen === 'all' || String(floor) === chosen),
    bar: { floors, chosen, onChange: setChosen },
  }
}

interface FloorBarProps {
  floors: number[]
  chosen: string
  onChange: (floor: string) => void
  all: string
  testId: string
}

/** Not needed on a single floor. */
export const FloorBar = ({ floors, chosen, onChange, all, testId }: FloorBarProps) =>
  floors.length > 1 && (
    <Box sx={{ pb: 1, mb: 1.5, borderBottom: 1, borderColor: 'divider' }}>
      <FilterBar
        options={[
          { value: 'all', label: all },
          ...floors.map((floor) => ({ value: String(floor), label: `Lantai ${floor}` })),
        ]}
        value={chosen}
        onChange={onChange}
        testId={testId}
      />
    </Box>
  )
