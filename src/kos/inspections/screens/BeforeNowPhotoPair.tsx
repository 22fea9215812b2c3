/*
 * Shows two captioned pictures with their conditions for comparison. The outer box is the
 * container that the inner grid measures, so the panels stand in two columns once the pair itself
 * is at least 252px wide, whatever the width of the screen, and are stacked below that. Both sides
 * go through the same panel, which keeps their frames alike.
 */
import NoPhotographyOutlined from '@mui/icons-material/NoPhotographyOutlined'
import { Box, Typography } from '@mui/material'
import type { ReactNode } from 'react'

interface BeforeNowPhotoPairProps {
  /** Pictures that fill their frame; null: there is none. */
  before: ReactNode
  now: ReactNode
  conditionBefore: string
  conditionNow: string
}

/** The same thing at move-in and today, side by side where there is room for both. */
export const BeforeNowPhotoPair = ({
  before,
  now,
  conditionBefore,
  conditionNow,
}: BeforeNowPhotoPairProps) => (
  <Box sx={{ containerType: 'inline-size' }}>
    <Box
      sx={{
        display: 'grid',
        gap: 1,
        '@container (min-width: 252px)': { gridTemplateColumns: '1fr 1fr' },
      }}
    >
      <Panel caption="Saat masuk" picture={before} condition={conditionBefore} />
      <Panel caption="Sekarang" picture={now} condition={conditionNow} />
    </Box>
  </Box>
)

interface PanelProps {
  caption: string
  picture: ReactNode
  condition: string
}

/**
 * A null or undefined picture gives the icon instead. Without minWidth 0, wide content could
 * stretch one grid column at the cost of the other; the 4 / 3 frame then keeps both pictures
 * equally high.
 */
const Panel = ({ caption, picture, condition }: PanelProps) => (
  <Box sx={{ minWidth: 0 }}>
    <Typography variant="caption" color="textSecondary">
      {caption}
    </Typography>
    <Box sx={{ aspectRatio: '4 / 3', borderRadius: '8px', overflow: 'hidden', display: 'grid' }}>
      {picture ?? (
        <Box
          sx={{
            display: 'grid',
            placeItems: 'center',
            bgcolor: 'action.hover',
            color: 'text.secondary',
          }}
        >
          <NoPhotographyOutlined titleAccess="Tanpa foto" />
        </Box>
      )}
    </Box>
    <Typography variant="body2">{condition}</Typography>
  </Box>
)
