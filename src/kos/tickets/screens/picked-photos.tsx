/*
 * Collects photos for a form that is saved later. The hook keeps the pictures and does the
 * picking, and the form's component calls it, so that it can read the pictures when saving.
 * PickedPhotos gets the hook's result as a prop and only shows it: a row to add one more and the
 * thumbnails below.
 */
import AddPhotoAlternateOutlined from '@mui/icons-material/AddPhotoAlternateOutlined'
import { Box, Card } from '@mui/material'
import { useState } from 'react'
import { pickPhoto } from '../../../platform/pickers'
import { useAction } from '../../../ui/core'
import { ListRow } from '../../../ui/ListRow'
import { usePictureUrl } from '../../../ui/picture-url'
import { MAX_TICKET_PHOTOS } from '../ticket-limits'

/** Photos that wait to be saved with a form. */
export function usePickedPhotos() {
  // The bytes are held in memory and are gone when the component that calls the hook unmounts.
  const [pictures, setPictures] = useState<Uint8Array[]>([])
  // Picking needs nothing from the core, so the outer function ignores it and returns the one to
  // run.
  const picker = useAction(
    () => () => pickPhoto('gallery', { maxWidth: 1600, maxHeight: 1600, quality: 85 }),
  )
  const add = async () => {
    const picked = (await picker.run())?.value
    // Without a picked photo the list stays as it is. The new one is added to the list as it is by
    // then, not as it was when the picker opened.
    if (picked) setPictures((old) => [...old, picked])
  }
  // The limit is kept by disabling the row, as add does not test it. Being busy counts too, so a
  // second picker cannot be started from the row meanwhile.
  return { pictures, add, canAdd: pictures.length < MAX_TICKET_PHOTOS && !picker.busy }
}

interface PickedPhotosProps {
  photos: ReturnType<typeof usePickedPhotos>
  title: string
  testId: string
}

export const PickedPhotos = ({ photos, title, testId }: PickedPhotosProps) => (
  <Card>
    <ListRow
      inItem
      icon={AddPhotoAlternateOutlined}
      title={title}
      onClick={photos.add}
      disabled={!photos.canAdd}
      trailing={null}
      testId={testId}
    />
    {photos.pictures.length > 0 && (
      <Box sx={{ display: 'flex', flexWrap: 'wrap', gap: 1, px: 2, pb: 2 }}>
        {photos.pictures.map((picture, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: they are only ever added
          <Thumbnail key={index} picture={picture} label={`Foto ${index + 1}`} />
        ))}
      </Box>
    )}
  </Card>
)

/**
 * A component of its own because each picture needs its own hook call, and hooks cannot be called
 * in a loop whose length changes.
 */
function Thumbnail({ picture, label }: { picture: Uint8Array; label: string }) {
  const url = usePictureUrl(picture)
  return <Box component="img" src={url} alt={label} sx={thumbnail} />
}

const thumbnail = { width: 72, height: 72, borderRadius: '8px', objectFit: 'cover' }
