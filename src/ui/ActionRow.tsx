import { Stack } from '@mui/material'
import type { ReactNode } from 'react'

/** What can be done now: as many buttons side by side as fit, each line filled. */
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
