/*
 * Lays out the photos of a report as wrapping square thumbnails under a line that counts them.
 * Each id goes to a `LinkFile`, which downloads the picture itself; what it shows while waiting or
 * after a failure is handed to it from here.
 */
import CloudOffOutlined from '@mui/icons-material/CloudOffOutlined'
import { Box, CircularProgress, Typography } from '@mui/material'
import { LinkFile } from './link-file'

/** The photos that a tenant sent with a report. */
export const LinkFiles = ({ fileIds }: { fileIds: readonly string[] }) => (
  <Box data-testid="ticket-link-photos" sx={{ px: 2, pt: 1 }}>
    <Typography variant="caption" component="p">
      {fileIds.length} foto dari penghuni
    </Typography>
    <Box sx={{ display: 'flex', flexWrap: 'wrap', gap: 1, mt: 0.5 }}>
      {fileIds.map((id, index) => (
        <LinkFile
          key={id}
          id={id}
          label={`Foto dari penghuni ${index + 1}`}
          fit="cover"
          sx={tile}
          loading={
            <Box sx={tile}>
              <CircularProgress size={32} aria-label="Mengunduh foto" />
            </Box>
          }
          failed={
            <Box sx={{ ...tile, bgcolor: 'action.hover', color: 'text.secondary' }}>
              <CloudOffOutlined titleAccess="Foto belum bisa diunduh" />
            </Box>
          }
        />
      ))}
    </Box>
  </Box>
)

/**
 * The picture, the spinner and the failure icon share this size, so the row keeps its layout when
 * a download ends.
 */
const tile = {
  width: 96,
  height: 96,
  display: 'grid',
  placeItems: 'center',
  overflow: 'hidden',
  borderRadius: '8px',
}
