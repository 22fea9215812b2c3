import Check from '@mui/icons-material/Check'
import { Chip, type SvgIcon } from '@mui/material'

interface ChoiceChipProps {
  label: string
  /** While it is not chosen. */
  icon?: typeof SvgIcon | undefined
  chosen: boolean
  onClick: () => void
  testId?: string | undefined
}

export const ChoiceChip = ({ label, icon: Icon, chosen, onClick, testId }: ChoiceChipProps) => (
  <Chip
    label={label}
    icon={chosen ? <Check /> : Icon && <Icon />}
    color={chosen ? 'secondaryContainer' : 'default'}
    variant={chosen ? 'filled' : 'outlined'}
    aria-pressed={chosen}
    onClick={onClick}
    data-testid={testId}
    sx={{
      height: 'auto',
      minHeight: 48,
      minWidth: 48,
      flexShrink: 0,
      borderRadius: 3,
      border: 1,
      borderColor: 'outline',
      fontSize: '0.875rem',
      '.MuiChip-label': { whiteSpace: 'normal' },
      // A phone shows the last thing touched as hovered, which must not look unchosen.
      '&[aria-pressed=true]:hover': { bgcolor: 'secondaryContainer.main' },
    }}
  />
)
