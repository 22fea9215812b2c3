/*
 * Wraps the region search in a dialog for adding a service area; the search does its own asking
 * and error handling.
 */
import { Box } from '@mui/material'
import type { RegionPick } from '../region-pick'
import { PickerDialog } from './PickerDialog'
import { RegionSearchField } from './RegionSearchField'

interface ServiceAreaPickerDialogProps {
  country: string | null | undefined
  onPick: (pick: RegionPick) => void
  onClose: () => void
}

export const ServiceAreaPickerDialog = ({
  country,
  onPick,
  onClose,
}: ServiceAreaPickerDialogProps) => (
  <PickerDialog title="Tambah area layanan" height="50dvh" onClose={onClose}>
    <Box sx={{ pt: 1 }}>
      <RegionSearchField
        country={country}
        testId="pp-area-search"
        onPick={(pick) => {
          // One choice ends the dialog: the pick is handed over first, then the dialog closes.
          onPick(pick)
          onClose()
        }}
      />
    </Box>
  </PickerDialog>
)
