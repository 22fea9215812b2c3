/*
 * Shows the photos of a lease's paper contract as tiles, with a last tile that takes another. A
 * tap opens the camera, and the picture goes to the core with the lease's id. The list itself
 * comes from the parent, so a new photo appears once that passes a longer one.
 */
import { Box, Card, Typography } from '@mui/material'
import { pickPhoto } from '../../../platform/pickers'
import { useAction } from '../../../ui/core'
import { AddPhotoTile, PhotoTile } from '../../photos/screens/photo-tiles'

interface OldContractPhotosProps {
  leaseId: string
  /** null: not for this person to see. */
  photoIds: readonly string[] | null
}

/** A card of the lease page. */
export function OldContractPhotos({ leaseId, photoIds }: OldContractPhotosProps) {
  const add = useAction(
    (core) => async () => {
      const picture = await pickPhoto('camera', { maxWidth: 1600, maxHeight: 1600, quality: 85 })
      // Without a picture nothing is stored, and the falsy result makes the success text below
      // empty.
      return picture && core.oldContracts.addPhoto(leaseId, picture)
    },
    (photoId) => (photoId ? 'Foto kontrak disimpan' : ''),
  )
  // Only null hides the card; an empty list still shows it, so that the first photo can be added.
  if (!photoIds) return null
  return (
    <Card sx={{ p: 2 }} data-testid="lease-doc-photos">
      <Typography variant="subtitle1" component="h2" sx={{ fontWeight: 600 }}>
        Foto kontrak lama
      </Typography>
      <Typography variant="body2" color="textSecondary">
        Untuk penghuni lama: foto perjanjian kertas disimpan bersama kontrak ini.
      </Typography>
      <Box sx={{ display: 'flex', flexWrap: 'wrap', gap: 1, mt: 1.5 }}>
        {photoIds.map((id, index) => (
          <PhotoTile
            key={id}
            from={(core) => core.oldContracts.photo}
            id={id}
            label={`Foto ${index + 1}`}
          />
        ))}
        <AddPhotoTile onClick={() => add.run()} disabled={add.busy} testId="lease-doc-add" />
      </Box>
    </Card>
  )
}
