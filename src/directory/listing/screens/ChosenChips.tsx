import Add from '@mui/icons-material/Add'
import Close from '@mui/icons-material/Close'
import { Box, Chip } from '@mui/material'
import { ChoiceChip } from '../../../ui/ChoiceChip'

interface ChosenChipsProps {
  chosen: readonly { value: string; label: string }[]
  onRemove: (value: string) => void
  /** Begins the test id of each chip. */
  testId: string
  add: { label: string; onClick: () => void; testId: string }
}

/** What was picked out of a long list; a tap takes it out again. */
export const ChosenChips = ({ chosen, onRemove, testId, add }: ChosenChipsProps) => (
  <Box sx={{ display: 'flex', flexWrap: 'wrap', gap: 1 }}>
    {chosen.map(({ value, label }) => (
      <Chip
        key={value}
        label={label}
        deleteIcon={<Close titleAccess={`Hapus ${label}`} />}
        onClick={() => onRemove(value)}
        onDelete={() => onRemove(value)}
        data-testid={`${testId}-${value}`}
        sx={{ minHeight: 48, maxWidth: 260, borderRadius: 3 }}
      />
    ))}
    <ChoiceChip
      label={add.label}
      icon={Add}
      chosen={false}
      onClick={add.onClick}
      testId={add.testId}
    />
  </Box>
)
