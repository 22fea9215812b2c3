/*
 * Shows the photos of one stored room type with buttons to add and remove them. Both go straight
 * to the core, apart from the form around them, and the tiles follow the photoIds passed in. There
 * is no local list to keep in step.
 */
import Close from '@mui/icons-material/Close'
import { Box, IconButton, Typography } from '@mui/material'
import { pickPhoto } from '../../../platform/pickers'
import { useAction } from '../../../ui/core'
import { AddPhotoTile, PhotoTile } from '../../photos/screens/photo-tiles'

interface UnitTypePhotosProps {
  typeId: string
  photoIds: string[]
  /**
   * Separate from canRemove, because whoever may remove photos can still be unable to add one,
   * such as when the type is full.
   */
  canAdd: boolean
  canRemove: boolean
}

export function UnitTypePhotos({ typeId, photoIds, canAdd, canRemove }: UnitTypePhotosProps) {
  const add = useAction((core) => async () => {
    const picture = await pickPhoto('gallery', { maxWidth: 1600, maxHeight: 1600, quality: 85 })
    // Without a picture, as when the user leaves the picker, nothing is sent to the core.
    if (picture) await core.roomTypes.addPhoto(typeId, picture)
  })
  const remove = useAction((core) => core.roomTypes.removePhoto)
  return (
    <>
      <Typography variant="body2" color="textSecondary">
        Foto tampil di kartu kamar dan halaman kamar kosong.
      </Typography>
      <Box sx={{ display: 'flex', flexWrap: 'wrap', gap: 1, mt: 1 }}>
        {photoIds.map((id, index) => (
          <Box key={id} sx={{ position: 'relative' }}>
            <PhotoTile from={(core) => core.roomTypes.photo} id={id} label={`Foto ${index + 1}`} />
            {canRemove && (
              <IconButton
                aria-label="Hapus foto"
                title="Hapus foto"
                onClick={() => remove.run(typeId, id)}
                disabled={remove.busy}
                data-testid={`type-photo-del-${id}`}
                sx={{ position: 'absolute', top: 0, right: 0 }}
              >
                <Close sx={removeSign} />
              </IconButton>
            )}
          </Box>
        ))}
        {canAdd && (
          <AddPhotoTile onClick={() => add.run()} disabled={add.busy} testId="type-photo-add" />
        )}
      </Box>
    </>
  )
}

/**
 * With content-box the padding goes around the 16 px icon instead of into it: at the default MUI
 * spacing that is 16 + 2 × 4 = 24 px. The background keeps the cross readable on any photo.
 */
const removeSign = {
  p: 0.5,
  boxSizing: 'content-box',
  fontSize: 16,
  borderRadius: '50%',
  bgcolor: 'background.paper',
  color: 'text.primary',
}
