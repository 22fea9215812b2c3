import { Chip } from '@mui/material'
import type { ReactElement } from 'react'

interface ChoiceChipProps {
  label: string
  chosen: boolean
  onClick: () => void
  icon?: ReactElement | undefined
  testId?: string | undefined
}

export const ChoiceChip = ({ label, chosen, onClick, icon, testId }: ChoiceChipProps) => (
  <Chip
    label={label}
    icon={icon}
    color={chosen ? 'secondaryContainer' : 'default'}
    variant={chosen ? 'filled' : 'outlined'}
    aria-pressed={chosen}
    onClick={onClick}
    data-testid={testId}
    sx={{
      height: 'auto',
      minHeight: 48,
      flexShrink: 0,
      borderRadius: 3,
      fontSize: '0.875rem',
      '.MuiChip-label': { whiteSpace: 'normal' },
      // A phone shows the last thing touched as hovered, which must not look unchosen.
      '&[aria-pressed=true]:hover': { bgcolor: 'secondaryContainer.main' },
    }}
  />
)
