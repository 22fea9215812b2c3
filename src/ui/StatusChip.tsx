import { Box } from '@mui/material'

const colors: Record<string, string> = {
  IN_PROGRESS: 'var(--mui-palette-info-main)',
  WAITING_PARTS: 'var(--mui-palette-info-main)',
  READY: '#388E3C',
  PICKED_UP: 'var(--mui-palette-text-secondary)',
  CANCELLED: 'var(--mui-palette-error-main)',
}

export const serviceOrderStatusColor = (status: string) =>
  colors[status] ?? 'var(--mui-palette-primary-main)'

/** A word on a light tint of its own colour. */
export const StatusChip = ({ label, color }: { label: string; color: string }) => (
  <Box
    component="span"
    sx={{
      display: 'inline-block',
      px: 1,
      py: 0.25,
      borderRadius: 3,
      border: `1px solid ${color}`,
      bgcolor: `color-mix(in srgb, ${color} 12%, transparent)`,
      // A little of the text's own colour keeps every status readable, by day and by night.
      color: `color-mix(in srgb, ${color} 65%, var(--mui-palette-text-primary))`,
      fontSize: '0.75rem',
      fontWeight: 600,
      whiteSpace: 'nowrap',
    }}
  >
    {label}
  </Box>
)
