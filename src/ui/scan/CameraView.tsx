/*
 * Shows the camera picture and runs one scan for as long as the view is mounted. A code that is
 * found goes to onCode; a failure replaces the picture with a message that points to the other
 * ways of entering a code.
 */
import { Box, Typography } from '@mui/material'
import { useEffect, useRef, useState } from 'react'
import type { CodeFormat } from '../../platform/code-reader'
import { scanCode } from '../../platform/scanner'

interface CameraViewProps {
  /**
   * Read once, when the view mounts. Scanning for other formats needs a new mount, for example
   * through another key.
   */
  formats: CodeFormat[]
  onCode: (code: string) => void
}

/** Fills the space that its page leaves, until the first code is seen. */
export function CameraView({ formats, onCode }: CameraViewProps) {
  const video = useRef<HTMLVideoElement>(null)
  // Empty while nothing has failed. Otherwise it holds the error's name, which is shown to the
  // user and compared with 'NetworkError' for the extra hint.
  const [fault, setFault] = useState('')
  // biome-ignore lint/correctness/useExhaustiveDependencies: the camera starts once
  useEffect(() => {
    const leaving = new AbortController()
    // The video element exists by now: effects run after the first render is in place, and that
    // render has no fault. A scan that ends without a code calls nothing.
    scanCode(video.current!, formats, leaving.signal).then(
      (code) => code && onCode(code),
      (error: unknown) => setFault(error instanceof Error ? error.name : String(error)),
    )
    // Tells scanCode through the signal that the view is gone.
    return () => leaving.abort()
  }, [])
  return (
    <Box
      sx={{
        flex: 1,
        minHeight: 0,
        display: 'grid',
        placeItems: 'center',
        ...(!fault && { bgcolor: 'black' }),
      }}
    >
      {fault ? (
        <Typography sx={{ p: 3, textAlign: 'center' }} role="alert">
          Kamera tidak bisa dipakai ({fault}). Ketik nomor di bawah atau pakai scanner.
          {fault === 'NetworkError' &&
            ' Pembaca kode belum ada di HP ini. Sambungkan ke internet sekali, lalu pindai lagi.'}
        </Typography>
      ) : (
        <Box
          component="video"
          ref={video}
          muted
          playsInline
          aria-label="Gambar kamera"
          sx={{ width: '100%', height: '100%', minHeight: 0, objectFit: 'cover' }}
        />
      )}
    </Box>
  )
}
