import { Box, Chip } from '@mui/material'

interface OptionChipsProps<Value extends string | number> {
  options: readonly { value: Value; label: string }[]
  value: Value | undefined
  onChange: (value: Value) => void
  /** Begins the test id of each chip. */
  testId?: string
}

/** One choice out of a few, all in sight. */
export const OptionChips = <Value extends string | number>({
  options,
  value,
  onChange,
  testId,
}: OptionChipsProps<Value>) => (
  <Box sx={{ display: 'flex', flexWrap: 'wrap', gap: 1 }}>
    {options.map((option) => (
      <Chip
        key={option.value}
        label={option.label}
        color={option.value === value ? 'secondaryContainer' : 'default'}
        variant={option.value === value ? 'filled' : 'outlined'}
        aria-pressed={option.value === value}
        onClick={() => onChange(option.value)}
        {...(testId && { 'data-testid': `${testId}-${option.value}` })}
        sx={{
          height: 'auto',
          minHeight: 48,
          borderRadius: 3,
          fontSize: '0.875rem',
          '.MuiChip-label': { whiteSpace: 'normal' },
          // A phone shows the last thing touched as hovered, which must not look unchosen.
          '&[aria-pressed=true]:hover': { bgcolor: 'secondaryContainer.main' },
        }}
      />
    ))}
  </Box>
)
