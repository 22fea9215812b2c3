import { Box, type SvgIcon, Typography } from '@mui/material'
import type { ReactNode } from 'react'

/** A whole screen that says one thing and offers what can be done. */
export const MessageScreen = ({
  icon: Icon,
  title,
  text,
  children,
}: {
  icon: typeof SvgIcon
  title: string
  text: string
  children?: ReactNode
}) => (
  <Box
    component="main"
    sx={{
      minHeight: '100dvh',
      display: 'grid',
      gridTemplateColumns: 'minmax(0, 1fr)',
      alignContent: 'center',
      justifyItems: 'center',
      gap: 2,
      p: 3,
      textAlign: 'center',
      overflowWrap: 'anywhere', // an error may name a long address
    }}
  >
    <Icon color="primary" sx={{ fontSize: 72 }} />
    <Typography variant="h5" component="h1">
      {title}
    </Typography>
    <Typography color="textSecondary" sx={{ maxWidth: 480 }}>
      {text}
    </Typography>
    {children}
  </Box>
)
