/*
 * Shows photos as a wrapping row of tiles under one caption. When no tile draws anything the row
 * is empty, and the :empty rule takes away its margin. A tile is numbered by its place in
 * photoIds: if the second of three is not drawn, the others remain Foto 1 and Foto 3.
 */
import { Box, Typography } from '@mui/material'
import { PhotoTile } from '../../photos/screens/photo-tiles'

interface TicketPhotoStripProps {
  photoIds: readonly string[]
  label: string
}

/** The photos that are on this phone. */
export const TicketPhotoStrip = ({ photoIds, label }: TicketPhotoStripProps) => (
  <Box data-testid="ticket-photos" sx={{ px: 2, pt: 1 }}>
    <Typography variant="caption" component="p">
      {label}
    </Typography>
    <Box sx={{ display: 'flex', flexWrap: 'wrap', gap: 1, mt: 0.5, '&:empty': { mt: 0 } }}>
      {photoIds.map((id, index) => (
        <PhotoTile
          key={id}
          from={(core) => core.tickets.photo}
          id={id}
          label={`Foto ${index + 1}`}
          onlyIfHere
        />
      ))}
    </Box>
  </Box>
)
