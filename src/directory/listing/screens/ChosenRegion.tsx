/*
 * Shows a picked region as one row with a pin, an optional second line and an optional button to
 * take it out; the caller holds the region.
 */
import Close from '@mui/icons-material/Close'
import PlaceOutlined from '@mui/icons-material/PlaceOutlined'
import { Box, IconButton, Typography } from '@mui/material'

interface ChosenRegionProps {
  label: string
  /**
   * Any falsy value leaves the second line out, so callers may pass a condition.
   */
  details?: string | false
  /**
   * Without it the row has no remove button.
   */
  onRemove?: () => void
  testId: string
}

export const ChosenRegion = ({ label, details, onRemove, testId }: ChosenRegionProps) => (
  <Box
    data-testid={testId}
    sx={{ display: 'flex', alignItems: 'center', gap: 1.5, minHeight: 48, pt: 1 }}
  >
    <PlaceOutlined color="primary" />
    <Box sx={{ flex: 1, minWidth: 0 }}>
      <Typography>{label}</Typography>
      {details && (
        <Typography variant="body2" color="textSecondary">
          {details}
        </Typography>
      )}
    </Box>
    {onRemove && (
      <IconButton aria-label="Hapus wilayah" onClick={onRemove} edge="end">
        <Close />
      </IconButton>
    )}
  </Box>
)
