/*
 * Draws the tiles of the home page: a grid of menu entries, coloured by category, and wide tiles
 * that each show one figure. Both are built to wrap or lose columns when letters are large, so
 * sizes that follow the text are in rem.
 */
import {
  Badge,
  Box,
  ButtonBase,
  Card,
  CardActionArea,
  type SvgIcon,
  Typography,
} from '@mui/material'

import { atMostLines } from './at-most-lines'

/**
 * The component itself and not a drawn element, so that the tile decides on size and colour.
 */
type Icon = typeof SvgIcon

export type HomeTileCategory = 'operational' | 'money' | 'people' | 'catalog' | 'settings'

export interface HomeMenuEntry {
  icon: Icon
  label: string
  onClick: () => void
  /**
   * Without it no badge is drawn. The text "0" would show, since MUI hides only the number 0.
   */
  badge?: string
  category: HomeTileCategory
  /**
   * Also the React key in the grid, so it must differ between entries.
   */
  testId: string
}

type Tone = [background: string, foreground: string]

/**
 * A new category does not compile until it has a tone here. Operational names palette entries,
 * which the theme resolves; the others give fixed colours and so bring a dark pair.
 */
const tones: Record<HomeTileCategory, { light: Tone; dark?: Tone }> = {
  operational: { light: ['primaryContainer.main', 'primaryContainer.contrastText'] },
  money: { light: ['#CDEBD4', '#155230'], dark: ['#143626', '#8FE3AC'] },
  people: { light: ['#F8E3BF', '#7A4E00'], dark: ['#3C2E0E', '#F0C572'] },
  catalog: { light: ['#E0DBF3', '#46327B'], dark: ['#2B2447', '#CBBDF2'] },
  settings: { light: ['#E2E4E9', '#3A3E45'], dark: ['#34373D', '#C6C9D0'] },
}

const paint = ([bgcolor, color]: Tone) => ({ bgcolor, color })

/**
 * Three gaps of 4px take 3px from each of four columns, hence 25% - 3px. With 360px inside, that
 * is 87px and four fit; at a root size of 32px the minimum is 121.6px and two fit.
 */
export const HomeTileGrid = ({ entries }: { entries: readonly HomeMenuEntry[] }) => (
  <Card sx={{ containerType: 'inline-size', px: 0.5, py: 1 }}>
    <Box
      sx={{
        display: 'grid',
        gap: '8px 4px',
        // Four, or fewer where large letters would break the words.
        gridTemplateColumns: 'repeat(auto-fill, minmax(max(25% - 3px, 3.8rem), 1fr))',
        '@container (min-width: 480px)': { gridTemplateColumns: 'repeat(5, minmax(0, 1fr))' },
        '@container (min-width: 720px)': { gridTemplateColumns: 'repeat(6, minmax(0, 1fr))' },
      }}
    >
      {entries.map((entry) => (
        <HomeTileCell key={entry.testId} {...entry} />
      ))}
    </Box>
  </Card>
)

/**
 * With a badge the spoken name becomes "Papan kamar, 3"; without one the visible label serves.
 */
function HomeTileCell({ icon: Icon, label, onClick, badge, category, testId }: HomeMenuEntry) {
  const { light, dark } = tones[category]
  return (
    <ButtonBase
      onClick={onClick}
      data-testid={testId}
      aria-label={badge && `${label}, ${badge}`}
      sx={{
        borderRadius: 1,
        display: 'flex',
        flexDirection: 'column',
        justifyContent: 'flex-start',
        gap: 0.75,
        py: 1,
      }}
    >
      <Badge badgeContent={badge} color="error">
        <Box
          sx={[
            { width: 48, height: 48, borderRadius: '14px', display: 'grid', placeItems: 'center' },
            paint(light),
            dark ? (theme) => theme.applyStyles('dark', paint(dark)) : null,
          ]}
        >
          <Icon sx={{ fontSize: 26 }} />
        </Box>
      </Badge>
      <Typography
        variant="caption"
        sx={{
          lineHeight: 1.15,
          // One long word may use the gap between the cells.
          mx: -0.5,
          letterSpacing: 0,
          textAlign: 'center',
          overflowWrap: 'anywhere',
          ...atMostLines(2),
        }}
      >
        {label}
      </Typography>
    </ButtonBase>
  )
}

interface HomeStatTileProps {
  icon: Icon
  label: string
  value: string
  onClick: () => void
  /** Draws the eye to a figure that needs work. */
  highlighted?: boolean
  testId?: string
}

/**
 * The label gives way down to 4rem, then the figure wraps to a line of its own, where the
 * automatic margin keeps it at the right.
 */
export const HomeStatTile = ({
  icon: Icon,
  label,
  value,
  onClick,
  highlighted,
  testId,
}: HomeStatTileProps) => (
  <Card>
    <CardActionArea
      onClick={onClick}
      data-testid={testId}
      sx={{
        minHeight: 72,
        display: 'flex',
        flexWrap: 'wrap',
        alignItems: 'center',
        gap: 1.25,
        p: 1.5,
      }}
    >
      <Icon color={highlighted ? 'error' : 'primary'} />
      <Typography variant="body2" sx={{ flex: '1 1 4rem' }}>
        {label}
      </Typography>
      <Typography color={highlighted ? 'error' : 'primary'} sx={{ fontWeight: 700, ml: 'auto' }}>
        {value}
      </Typography>
    </CardActionArea>
  </Card>
)
