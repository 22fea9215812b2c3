import { Box, Divider, Typography, useMediaQuery } from '@mui/material'
import type { ReactNode } from 'react'

/** From here on a list and its detail stand side by side. */
export const useIsWide = () => useMediaQuery('(min-width:840px)')

export const MaxWidthBox = ({ width, children }: { width: number; children: ReactNode }) => (
  <Box sx={{ maxWidth: width, mx: 'auto', width: '100%' }}>{children}</Box>
)

/** Fills the height that is left, and scrolls only when that is less than the content needs. */
export const FillViewportScroll = ({
  minHeight,
  children,
}: {
  minHeight: number
  children: ReactNode
}) => (
  <Box sx={{ flex: 1, overflowY: 'auto', display: 'flex' }}>
    <Box sx={{ flex: 1, minHeight, height: '100%' }}>{children}</Box>
  </Box>
)

// In the middle of the screen, not of a list that may be many screens long.
const besideLongList = {
  position: 'sticky',
  top: '45vh',
  alignSelf: 'start',
  p: 3,
  textAlign: 'center',
} as const

/** For wide screens only: a narrow one shows the list and opens the detail as a page. */
export const MasterDetailLayout = ({
  list,
  detail,
  placeholder,
}: {
  list: ReactNode
  detail?: ReactNode
  placeholder: string
}) => (
  <Box sx={{ display: 'flex', alignItems: 'stretch', flex: 1 }}>
    <Box sx={{ width: 420, flexShrink: 0 }}>{list}</Box>
    <Divider orientation="vertical" flexItem />
    <Box sx={{ flex: 1, minWidth: 0, display: 'grid' }}>
      {detail ?? (
        <Typography color="textSecondary" sx={besideLongList}>
          {placeholder}
        </Typography>
      )}
    </Box>
  </Box>
)
