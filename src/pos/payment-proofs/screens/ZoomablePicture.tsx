import { Box, ButtonBase } from '@mui/material'
import { type MouseEvent, useLayoutEffect, useRef, useState } from 'react'
import { ProofPicture } from './ProofPicture'

/** Large enough to read the small print of a receipt on a phone. */
const ZOOM = 3

/** The whole photo; a tap enlarges it around that place, and the next one shows all of it again. */
export function ZoomablePicture({ picture, label }: { picture: Uint8Array; label?: string }) {
  const frame = useRef<HTMLDivElement>(null)
  const [centre, setCentre] = useState<{ x: number; y: number }>()
  useLayoutEffect(() => {
    const box = frame.current
    if (!box || !centre) return
    box.scrollTo(
      centre.x * box.scrollWidth - box.clientWidth / 2,
      centre.y * box.scrollHeight - box.clientHeight / 2,
    )
  }, [centre])
  const toggle = ({ currentTarget, clientX, clientY, detail }: MouseEvent) => {
    if (centre) return setCentre(undefined)
    const { left, top, width, height } = currentTarget.getBoundingClientRect()
    const isTap = detail > 0 // and not the keyboard, which points nowhere
    setCentre({
      x: isTap ? (clientX - left) / width : 0.5,
      y: isTap ? (clientY - top) / height : 0.5,
    })
  }
  const size = `${100 * (centre ? ZOOM : 1)}%`
  return (
    <Box ref={frame} sx={{ position: 'absolute', inset: 0, overflow: 'auto' }}>
      <ButtonBase
        disableRipple
        onClick={toggle}
        aria-label={centre ? 'Tampilkan seluruh foto' : 'Perbesar foto'}
        sx={{ width: size, height: size, cursor: centre ? 'zoom-out' : 'zoom-in' }}
      >
        <ProofPicture picture={picture} fit="contain" label={label} />
      </ButtonBase>
    </Box>
  )
}
