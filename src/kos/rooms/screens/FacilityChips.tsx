/*
 * Draws a wrapping row of chips that can each be switched on or off. It holds no state: a tap
 * hands the whole new list to onChange, and the chip changes only once the caller passes that list
 * back as chosen.
 */
import Check from '@mui/icons-material/Check'
import { Box, Chip } from '@mui/material'

interface FacilityChipsProps {
  options: readonly { value: string; label: string }[]
  chosen: readonly string[]
  onChange: (chosen: string[]) => void
  /** Begins the test id of each chip. */
  testId: string
}

/** Any number of choices, all in sight. */
export const FacilityChips = ({ options, chosen, onChange, testId }: FacilityChipsProps) => (
  <Box sx={{ display: 'flex', flexWrap: 'wrap', gap: 1 }}>
    {options.map(({ value, label }) => {
      // Switching off filters the code out, switching on appends it. The list is thus in order of
      // tapping, and a caller that needs another order must sort it.
      const isChosen = chosen.includes(value)
      return (
        <Chip
          key={value}
          label={label}
          icon={isChosen ? <Check /> : undefined}
          color={isChosen ? 'secondaryContainer' : 'default'}
          variant={isChosen ? 'filled' : 'outlined'}
          aria-pressed={isChosen}
          onClick={() =>
            onChange(isChosen ? chosen.filter((code) => code !== value) : [...chosen, value])
          }
          data-testid={`${testId}-${value}`}
          sx={{ height: 48, borderRadius: 3, fontSize: '0.875rem' }}
        />
      )
    })}
  </Box>
)
