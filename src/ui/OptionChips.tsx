import { Box } from '@mui/material'
import { ChoiceChip } from './ChoiceChip'

interface OptionChipsProps<Value extends string | number> {
  options: readonly { value: Value; label: string }[]
  value: Value | null | undefined
  onChange: (value: Value) => void
  /** Begins the test id of each chip. */
  testId?: string
}

/** One choice out of a few, all in sight. */
export const OptionChips = <Value extends string | number>({
  options,
  value: chosen,
  onChange,
  testId,
}: OptionChipsProps<Value>) => (
  <Box sx={{ display: 'flex', flexWrap: 'wrap', gap: 1 }}>
    {options.map(({ value, label }) => (
      <ChoiceChip
        key={value}
        label={label}
        chosen={value === chosen}
        onClick={() => onChange(value)}
        testId={testId && `${testId}-${value}`}
      />
    ))}
  </Box>
)
