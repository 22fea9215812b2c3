import AddAPhotoOutlined from '@mui/icons-material/AddAPhotoOutlined'
import ImageOutlined from '@mui/icons-material/ImageOutlined'
import { Box, ButtonBase, Typography } from '@mui/material'
import { useQuery } from '@tanstack/react-query'
import { coreQuery, useCoreClient } from '../../../ui/core'
import type { CoreCall, CoreClient } from '../../../ui/core-connection'
import { usePictureUrl } from '../../../ui/picture-url'

interface PhotoTileProps {
  /** The call that reads the picture, and null when it is not on this phone. */
  from: (core: CoreClient) => CoreCall<[photoId: string], Uint8Array | null>
  id: string
  label: string
  /** In place of a tile of the usual size. */
  size?: { width: number | string; height: number | string; borderRadius: number | string }
  /** Nothing stands for a picture that another phone took. */
  onlyIfHere?: boolean
}

export function PhotoTile({ from, id, label, size, onlyIfHere }: PhotoTileProps) {
  const core = useCoreClient()
  // A photo never changes, so it isn't read again when something else does.
  const { data: picture } = useQuery({ ...coreQuery(from(core), id), staleTime: 'static' })
  const url = usePictureUrl(picture)
  if (onlyIfHere && !url) return null
  return url ? (
    <Box component="img" src={url} alt={label} sx={{ ...tile, objectFit: 'cover', ...size }} />
  ) : (
    <Box sx={{ ...tile, bgcolor: 'action.hover', color: 'text.secondary', ...size }}>
      {picture === null && <ImageOutlined titleAccess={`${label}, ada di HP lain`} />}
    </Box>
  )
}

interface AddPhotoTileProps {
  onClick: () => void
  disabled: boolean
  testId: string
}

export const AddPhotoTile = ({ onClick, disabled, testId }: AddPhotoTileProps) => (
  <ButtonBase
    onClick={onClick}
    disabled={disabled}
    data-testid={testId}
    sx={{ ...tile, border: 1, borderColor: 'divider', color: 'primary.main' }}
  >
    <AddAPhotoOutlined />
    <Typography variant="body2">Foto</Typography>
  </ButtonBase>
)

const tile = {
  width: 96,
  height: 96,
  borderRadius: '8px',
  display: 'flex',
  flexDirection: 'column',
  alignItems: 'center',
  justifyContent: 'center',
}
