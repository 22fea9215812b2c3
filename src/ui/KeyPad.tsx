import { Box } from '@mui/material'
import type { ReactNode } from 'react'

interface KeyPadProps {
  /** Height of a key where there is room. */
  tallest: number
  gap: number
  /** Height of all that has to be seen together with the keys, in letters. */
  besideRem: number
  children: ReactNode
}

/** Four rows of buttons to type a number with, which fit any screen. */
export const KeyPad = ({ tallest, gap, besideRem, children }: KeyPadProps) => (
  <Box
    sx={{
      display: 'grid',
      gridTemplateColumns: 'repeat(3, 1fr)',
      gap: `${gap}px`,
      '& > button': {
        height: `clamp(40px, calc((100dvh - ${besideRem}rem) / 4 - ${gap}px), ${tallest}px)`,
        minHeight: 0,
        fontSize: 26,
        borderRadius: 2,
        bgcolor: 'action.hover',
        touchAction: 'manipulation',
      },
    }}
  >
    {children}
  </Box>
)
