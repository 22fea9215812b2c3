/*
 * Collects pictures for a report in memory and draws them with buttons to add and remove. The hook
 * owns the list and its limits, and the component takes exactly what the hook returns, so the form
 * calling the hook can read `pictures` when it submits. Nothing is written to storage here: the
 * bytes live in React state and are gone when the form unmounts.
 */
import CameraAltOutlined from '@mui/icons-material/CameraAltOutlined'
import Close from '@mui/icons-material/Close'
import PhotoLibraryOutlined from '@mui/icons-material/PhotoLibraryOutlined'
import { Box, Button, IconButton, Stack, Typography } from '@mui/material'
import { useState } from 'react'
import { pickPhoto } from '../../../platform/pickers'
import { useAction } from '../../../ui/core'
import { usePictureUrl } from '../../../ui/picture-url'
import { AppError } from '../../../values/app-error'
import { MAX_PICTURES } from '../report-choices'

/**
 * 8,388,608 bytes. The check below uses `>`, so a picture of exactly this size still passes.
 */
const MAX_BYTES = 8 * 1024 * 1024

/** They wait in the form until it is sent. */
export function useReportPictures() {
  const [pictures, setPictures] = useState<Uint8Array[]>([])
  // Runs as an action for the sake of its busy flag, which goes into `canAdd` and disables both
  // buttons while a picker is open. Two pickers at once could otherwise exceed the maximum.
  const picker = useAction(() => async (source: 'camera' | 'gallery') => {
    const picture = await pickPhoto(source, { maxWidth: 3200, maxHeight: 3200, quality: 80 })
    // No picture or an empty one ends quietly, without an error or a change to the list.
    if (!picture?.length) return
    if (picture.length > MAX_BYTES) {
      throw new AppError('TOO_LARGE', 'Gambar terlalu besar. Pilih gambar lain.')
    }
    // Builds on the current list, not on the one from when the picker opened, so a picture removed
    // in the meantime does not come back.
    setPictures((old) => [...old, picture])
  })
  return {
    pictures,
    add: picker.run,
    // Compares by reference, not by content: if the same photo was picked twice as two arrays,
    // just the tapped one goes.
    remove: (picture: Uint8Array) => setPictures((old) => old.filter((other) => other !== picture)),
    canAdd: pictures.length < MAX_PICTURES && !picker.busy,
  }
}

export const ReportPictures = ({
  pictures,
  add,
  remove,
  canAdd,
}: ReturnType<typeof useReportPictures>) => (
  <Stack spacing={1.5}>
    {pictures.length > 0 && (
      <Box sx={{ display: 'flex', flexWrap: 'wrap', gap: 1 }}>
        {pictures.map((picture, index) => (
          <Thumbnail
            // biome-ignore lint/suspicious/noArrayIndexKey: a picture has no name
            key={index}
            picture={picture}
            label={`Gambar ${index + 1}`}
            onRemove={() => remove(picture)}
          />
        ))}
      </Box>
    )}
    <Box sx={{ display: 'flex', flexWrap: 'wrap', gap: 1 }}>
      <Button
        variant="outlined"
        startIcon={<CameraAltOutlined />}
        disabled={!canAdd}
        onClick={() => add('camera')}
        data-testid="support-photo"
        sx={{ flex: '1 1 auto' }}
      >
        Ambil foto
      </Button>
      <Button
        variant="outlined"
        startIcon={<PhotoLibraryOutlined />}
        disabled={!canAdd}
        onClick={() => add('gallery')}
        data-testid="support-gallery"
        sx={{ flex: '1 1 auto' }}
      >
        Pilih dari galeri
      </Button>
    </Box>
    <Typography variant="body2" color="textSecondary">
      Pastikan gambar tidak memuat data pelanggan yang tidak perlu.
    </Typography>
  </Stack>
)

interface ThumbnailProps {
  picture: Uint8Array
  label: string
  onRemove: () => void
}

function Thumbnail({ picture, label, onRemove }: ThumbnailProps) {
  // The URL has to follow `picture`, because thumbnails are keyed by index. When the first of
  // three is removed, the one at index 0 stays mounted and receives the bytes of the former
  // second.
  const url = usePictureUrl(picture)
  return (
    <Box sx={{ position: 'relative', width: 88, height: 88 }}>
      <Box component="img" src={url} alt={label} sx={thumbnail} />
      <IconButton
        aria-label="Hapus gambar"
        onClick={onRemove}
        sx={{ position: 'absolute', top: 0, right: 0, p: 0.5, width: 48, height: 48 }}
      >
        <Close sx={{ bgcolor: 'background.paper', borderRadius: '50%', p: 0.25 }} />
      </IconButton>
    </Box>
  )
}

const thumbnail = { width: 88, height: 88, borderRadius: '8px', objectFit: 'cover' }
