import AddAPhotoOutlined from '@mui/icons-material/AddAPhotoOutlined'
import Close from '@mui/icons-material/Close'
import ImageOutlined from '@mui/icons-material/ImageOutlined'
import { Box, ButtonBase, IconButton, Typography } from '@mui/material'
import { pickPhoto } from '../../../platform/pickers'
import { useAction } from '../../../ui/core'
import { useTypePhoto } from './type-photo'

interface UnitTypePhotosProps {
  typeId: string
  photoIds: string[]
  canAdd: boolean
  canRemove: boolean
}

export function UnitTypePhotos({ typeId, photoIds, canAdd, canRemove }: UnitTypePhotosProps) {
  const add = useAction((core) => async () => {
    const picture = await pickPhoto('gallery', { maxWidth: 1600, maxHeight: 1600, quality: 85 })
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
            <Photo id={id} label={`Foto ${index + 1}`} />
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
          <ButtonBase
            onClick={() => add.run()}
            disabled={add.busy}
            data-testid="type-photo-add"
            sx={{ ...tile, border: 1, borderColor: 'divider', color: 'primary.main' }}
          >
            <AddAPhotoOutlined />
            <Typography variant="body2">Foto</Typography>
          </ButtonBase>
        )}
      </Box>
    </>
  )
}

function Photo({ id, label }: { id: string; label: string }) {
  const url = useTypePhoto(id)
  return url ? (
    <Box component="img" src={url} alt={label} sx={{ ...tile, objectFit: 'cover' }} />
  ) : (
    <Box sx={{ ...tile, bgcolor: 'action.hover', color: 'text.secondary' }}>
      {url === null && <ImageOutlined titleAccess={`${label}, ada di HP lain`} />}
    </Box>
  )
}

const tile = {
  width: 96,
  height: 96,
  borderRadius: '8px',
  display: 'flex',
  flexDirection: 'column',
  alignItems: 'center',
  justifyContent: 'center',
}

const removeSign = {
  p: 0.5,
  boxSizing: 'content-box',
  fontSize: 16,
  borderRadius: '50%',
  bgcolor: 'background.paper',
  color: 'text.primary',
}
