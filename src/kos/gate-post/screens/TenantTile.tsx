/*
 * Draws one tenant as a large button whose colour, icon and words show whether the person is in or
 * out. A tap hands the whole tenant to onTap, and the parent does the recording. A long press and
 * the small button in the corner both lead to onMore with the occupant's id. The looks of the two
 * places are exported, so that the filter in the post's bar matches the tiles.
 */
import DirectionsWalk from '@mui/icons-material/DirectionsWalk'
import Home from '@mui/icons-material/Home'
import MoreVert from '@mui/icons-material/MoreVert'
import { Avatar, Box, ButtonBase, IconButton, Typography } from '@mui/material'
import { memo } from 'react'
import { atMostLines } from '../../../ui/at-most-lines'
import { useLongPress } from '../../../ui/long-press'
import { directionLooks } from '../../gate/screens/directions'
import type { PostTenant } from '../presence-list'

/**
 * Being inside has the colour of MASUK and being outside that of KELUAR, the direction that led
 * there. The colours must be six-digit hex values, because the tile's border appends "80" to get a
 * half transparent one.
 */
export const whereLooks = {
  in: { label: 'Di dalam', icon: Home, color: directionLooks.MASUK.color },
  out: { label: 'Di luar', icon: DirectionsWalk, color: directionLooks.KELUAR.color },
}

/**
 * memo compares these props by identity. A parent that makes a new onTap or onMore on every
 * render, or a new object for an unchanged tenant, has all the tiles drawn again.
 */
interface TenantTileProps {
  tenant: PostTenant
  onTap: (tenant: PostTenant) => void
  onMore: (occupantId: string) => void
}

/** Drawn again only when its tenant has passed. All of it records the tenant, but for the menu. */
export const TenantTile = memo(({ tenant, onTap, onMore }: TenantTileProps) => {
  const { occupantId, name, unitCode, isOut, presenceText } = tenant
  // The tile shows where the tenant is now, while its spoken label names the opposite step:
  // somebody with isOut set is shown as "Di luar", and the tap is announced as "masuk".
  const { label, icon: Icon, color } = whereLooks[isOut ? 'out' : 'in']
  // Shared by the long press and the corner button. That button lies beside the large one and not
  // inside it, so a tap on it doesn't also call onTap.
  const more = () => onMore(occupantId)
  return (
    <Box sx={{ position: 'relative', display: 'grid', containerType: 'inline-size' }}>
      <ButtonBase
        onClick={() => onTap(tenant)}
        {...useLongPress(more)}
        aria-label={`${name}, ${label.toLowerCase()}. Ketuk untuk catat ${isOut ? 'masuk' : 'keluar'}`}
        data-testid={`gate-tile-${occupantId}`}
        sx={{
          minWidth: 0,
          display: 'flex',
          flexDirection: 'column',
          alignItems: 'stretch',
          textAlign: 'left',
          userSelect: 'none',
          WebkitTouchCallout: 'none',
          touchAction: 'manipulation',
          borderRadius: 1,
          border: 2,
          borderColor: `${color}80`,
          overflow: 'hidden',
        }}
      >
        <Box sx={{ display: 'flex', alignItems: 'center', gap: 1, p: 1, pr: 4.5, minHeight: 56 }}>
          <Avatar sx={avatar}>{initialsOf(name)}</Avatar>
          <Box sx={{ minWidth: 0 }}>
            <Typography
              sx={{
                fontSize: '1.0625rem',
                fontWeight: 700,
                lineHeight: 1.25,
                overflowWrap: 'anywhere',
                ...atMostLines(2),
              }}
            >
              {name}
            </Typography>
            {/* Never cut: "Anggrek 1" and "Anggrek 12" differ at their end. */}
            <Typography
              sx={{
                fontSize: '0.9375rem',
                lineHeight: 1.3,
                overflowWrap: 'anywhere',
                textWrap: 'balance',
              }}
              data-testid={`gate-room-${occupantId}`}
            >
              Kamar {unitCode}
            </Typography>
          </Box>
        </Box>
        <Box sx={{ ...state, bgcolor: color }} data-testid={`gate-switch-${occupantId}`}>
          <Icon />
          <Box sx={{ minWidth: 0 }}>
            <Typography sx={{ fontWeight: 700, lineHeight: 1.25 }}>{label}</Typography>
            <Typography
              sx={{ fontSize: '0.8125rem', lineHeight: 1.25, ...atMostLines(4) }}
              data-testid={`gate-since-${occupantId}`}
            >
              {presenceText}
            </Typography>
          </Box>
        </Box>
      </ButtonBase>
      <IconButton
        onClick={more}
        aria-label={`Lainnya: ${name}`}
        data-testid={`gate-more-${occupantId}`}
        sx={{ position: 'absolute', top: 4, right: -8 }}
      >
        <MoreVert />
      </IconButton>
    </Box>
  )
})

// On a phone the name needs its place.
const avatar = { display: 'none', '@container (min-width: 13rem)': { display: 'flex' } }

/**
 * flex lets the coloured part fill the height left below the name, so it reaches the tile's lower
 * edge also beside a taller neighbour. Text and icon are white and rely on a dark enough colour
 * from whereLooks.
 */
const state = {
  flex: 1,
  minHeight: 56,
  px: 1,
  py: 0.75,
  display: 'flex',
  alignItems: 'center',
  gap: 1,
  color: '#fff',
}

/**
 * Takes the first letters of the first two words: "siti nur aini" becomes "SN", and a single
 * "Budi" becomes "B". filter drops the empty pieces that doubled or outer spaces leave behind,
 * which would otherwise use up one of the two places. A name that is empty or only spaces gives
 * "?".
 */
const initialsOf = (name: string) =>
  name
    .split(' ')
    .filter(Boolean)
    .slice(0, 2)
    .map(([first = '']) => first.toUpperCase())
    .join('') || '?'
