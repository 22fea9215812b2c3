/*
 * Draws a wrapping row of chips that are switched on and off independently. The selection belongs
 * to the caller, who has to pass the new list back in as `chosen` before a chip looks different.
 */
import { Box } from '@mui/material'
import { ChoiceChip } from './ChoiceChip'

interface FacilityChipsProps {
  options: readonly { value: string; label: string }[]
  chosen: readonly string[]
  /**
   * Gets the whole new list, never a change in place: from ['a', 'b'], a tap on 'a' gives ['b']
   * and a tap on 'c' gives ['a', 'b', 'c'].
   */
  onChange: (chosen: string[]) => void
  /** Begins the test id of each chip. */
  testId: string
}

/** Any number of choices, all in sight. */
export const FacilityChips = ({ options, chosen, onChange, testId }: FacilityChipsProps) => (
  <Box sx={{ display: 'flex', flexWrap: 'wrap', gap: 1 }}>
    {options.map(({ value, label }) => {
      const isChosen = chosen.includes(value)
      return (
        <ChoiceChip
          key={value}
          label={label}
          chosen={isChosen}
          onClick={() =>
            onChange(isChosen ? chosen.filter((code) => code !== value) : [...chosen, value])
          }
          testId={`${testId}-${value}`}
        />
      )
    })}
  </Box>
)
