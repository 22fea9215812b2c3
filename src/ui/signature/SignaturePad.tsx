/*
 * A drawing area for a signature, with a button that clears it. Pointer events become strokes,
 * lists of points measured from the canvas corner, and go to the parent, which owns them. The
 * strokes come back as a prop and the canvas is painted from them again, also when its width
 * changes. The parent owns the canvas ref too, so it can take the picture from it.
 */
import BackspaceOutlined from '@mui/icons-material/BackspaceOutlined'
import { Box, Button, Typography } from '@mui/material'
import { type PointerEvent, type RefObject, useLayoutEffect } from 'react'
import { useElementWidth } from '../element-width'
import { extendLast, isUnsigned, PAD_HEIGHT, paintSignature, type Stroke } from './strokes'

interface SignaturePadProps {
  strokes: readonly Stroke[]
  /**
   * Takes a function from old strokes to new ones, as a state setter does. Several moves can
   * arrive before the next render, and each must build on the one before, not on the strokes last
   * rendered.
   */
  onChange: (change: (strokes: readonly Stroke[]) => readonly Stroke[]) => void
  /** Holds the picture of the signature. */
  canvas: RefObject<HTMLCanvasElement | null>
}

export function SignaturePad({ strokes, onChange, canvas }: SignaturePadProps) {
  const width = useElementWidth(canvas)
  // A layout effect, so the canvas is painted before the browser shows the new frame.
  useLayoutEffect(() => {
    paintSignature(canvas.current!, width, strokes)
  }, [canvas, width, strokes])

  const start = (event: PointerEvent) => {
    // Ignores a second finger, or a palm, that touches down while the first pointer is still
    // drawing.
    if (!event.isPrimary) return
    // Keeps the moves coming when the finger slides off the pad. The capture also marks that a
    // stroke is under way, and the browser ends it on release.
    event.currentTarget.setPointerCapture(event.pointerId)
    const points = pointsOf(event)
    onChange((strokes) => [...strokes, points])
  }
  const draw = (event: PointerEvent) => {
    // A mouse that merely hovers has no capture and draws nothing.
    if (!event.currentTarget.hasPointerCapture(event.pointerId)) return
    const points = pointsOf(event)
    onChange((strokes) => extendLast(strokes, points))
  }

  // Decides both whether the hint lies over the pad and whether there is anything to clear.
  const unsigned = isUnsigned(strokes)
  return (
    <Box sx={{ display: 'grid' }}>
      <Box
        sx={{
          position: 'relative',
          height: PAD_HEIGHT,
          borderRadius: '8px',
          overflow: 'hidden',
          // A border would make the drawing area smaller than the pad.
          boxShadow: '0 0 0 1px var(--mui-palette-text-secondary)',
        }}
      >
        <Box
          component="canvas"
          ref={canvas}
          role="img"
          aria-label="Kotak tanda tangan"
          data-testid="signature-area"
          onPointerDown={start}
          onPointerMove={draw}
          sx={{ display: 'block', width: '100%', height: '100%', touchAction: 'none' }}
        />
        {unsigned && (
          <Typography
            sx={{
              position: 'absolute',
              inset: 0,
              display: 'grid',
              placeItems: 'center',
              pointerEvents: 'none',
              color: 'rgb(0 0 0 / 54%)',
            }}
          >
            Tanda tangan di sini
          </Typography>
        )}
      </Box>
      <Button
        startIcon={<BackspaceOutlined />}
        disabled={unsigned}
        onClick={() => onChange(() => [])}
        data-testid="signature-clear"
        sx={{ justifySelf: 'end' }}
      >
        Hapus
      </Button>
    </Box>
  )
}

/** A finger reports more often than the screen draws; a quick signature needs all of it. */
function pointsOf({ currentTarget, nativeEvent }: PointerEvent): Stroke {
  // Pointer positions count from the window, strokes from the canvas: with left at 30, a clientX
  // of 130 becomes x 100.
  const { left, top } = currentTarget.getBoundingClientRect()
  const reported = nativeEvent.getCoalescedEvents()
  // The list of finer reports can be empty, as on a press; then the event itself supplies the one
  // point.
  return (reported.length > 0 ? reported : [nativeEvent]).map(({ clientX, clientY }) => ({
    x: clientX - left,
    y: clientY - top,
  }))
}
