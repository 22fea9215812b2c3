import { Box } from '@mui/material'
import { OptionChips } from '../../../ui/OptionChips'

interface BuildingChoiceProps {
  /** Empty when there is nothing to choose. */
  buildings: { value: string; label: string }[]
  value: string
  onChange: (locationId: string) => void
  testId: string
}

/** For which building a page speaks. */
export const BuildingChoice = ({ buildings, ...chips }: BuildingChoiceProps) =>
  buildings.length > 0 && (
    <Box sx={{ pb: 2 }}>
      <OptionChips options={buildings} {...chips} />
    </Box>
  )
