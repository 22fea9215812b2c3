import { Stack } from '@mui/material'
import type { ReactNode } from 'react'

/** Buttons of one kind of page, side by side as long as they fit, that fill each line. */
export const ActionRow = ({ children }: { children: ReactNode }) => (
  <Stack
    direction="row"
    useFlexGap
    spacing={1}
    sx={{
      flexWrap: 'wrap',
      my: 1.5,
      '&:empty': { display: 'none' },
      '& > *': { flex: '1 1 auto' },
    }}
  >
    {children}
  </Stack>
)
