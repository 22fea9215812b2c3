/*
 * Draws picture bytes through a URL from usePictureUrl, and nothing while there is no URL. When
 * the browser fails to load the image, an icon takes its place.
 */
import ImageNotSupportedOutlined from '@mui/icons-material/ImageNotSupportedOutlined'
import { Box } from '@mui/material'
import { useState } from 'react'
import { usePictureUrl } from '../../../ui/picture-url'

interface ProofPictureProps {
  picture: Uint8Array | undefined
  fit: 'cover' | 'contain'
  label?: string | undefined
}

/** Fills its place; a file that no browser can draw shows as a sign. */
export function ProofPicture({ picture, fit, label = 'Foto bukti bayar' }: ProofPictureProps) {
  const url = usePictureUrl(picture)
  // Keeps the URL that failed instead of a flag, so a picture with another URL gets its own try.
  const [broken, setBroken] = useState<string>()
  if (!url) return null
  if (broken === url) return <ImageNotSupportedOutlined titleAccess="Foto tidak bisa dibuka" />
  return (
    <Box
      component="img"
      src={url}
      alt={label}
      onError={() => setBroken(url)}
      sx={{ display: 'block', width: '100%', height: '100%', objectFit: fit }}
    />
  )
}
