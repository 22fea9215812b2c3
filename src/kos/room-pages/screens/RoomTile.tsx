/*
 * Draws one room of the board as a button: its code, its status, up to three lines of text and
 * sometimes icons for what it has. The tile keeps no state; the caller says whether it is picked
 * and what a tap or a long press does. Icon and colours come from roomToneOf, by the tone of the
 * tile.
 */
import AcUnit from '@mui/icons-material/AcUnit'
import BathtubOutlined from '@mui/icons-material/BathtubOutlined'
import CheckCircle from '@mui/icons-material/CheckCircle'
import { Box, ButtonBase, Typography } from '@mui/material'
import { useLongPress } from '../../../ui/long-press'
import type { RoomTile as Tile } from '../../rooms/room-board'
import { roomToneOf } from './room-tone'

interface RoomTileProps {
  tile: Tile
  /** undefined: no room is being picked, and a tap opens this one. */
  picked: boolean | undefined
  /**
   * Called for a tap in either mode; the caller decides whether that opens the room or picks it.
   */
  onTap: () => void
  onLongPress?: (() => void) | undefined
}

/**
 * Picking must not shift the contents: 7px padding with a 1px border and 5px with 3px both come to
 * 8px. The paint comes last in sx and may be one object or an array, so it is wrapped and
 * flattened to suit both. With picked undefined, React leaves out aria-pressed, and the tile is
 * announced as a plain button, not a toggle. The icons for AC and bathroom appear only while no
 * tenant's name is shown.
 */
export function RoomTile({ tile, picked, onTap, onLongPress }: RoomTileProps) {
  const { icon: StatusIcon, paint } = roomToneOf(tile.tone)
  return (
    <ButtonBase
      onClick={onTap}
      {...useLongPress(onLongPress)}
      aria-label={tile.label}
      aria-pressed={picked}
      data-testid={`room-${tile.code}`}
      sx={[
        {
          minHeight: 80,
          minWidth: 0,
          p: '7px',
          borderRadius: 1,
          display: 'flex',
          flexDirection: 'column',
          alignItems: 'stretch',
          justifyContent: 'flex-start',
          textAlign: 'left',
          userSelect: 'none',
          WebkitTouchCallout: 'none',
          border: 1,
          borderColor: 'outline',
        },
        picked === true && { p: '5px', border: 3, borderColor: 'primary.main' },
        ...[paint].flat(),
      ]}
    >
      <Box sx={{ display: 'flex', alignItems: 'center', gap: 0.5 }}>
        <Typography
          sx={{
            flex: 1,
            minWidth: 0,
            fontWeight: 800,
            fontVariantNumeric: 'tabular-nums',
            overflowWrap: 'anywhere',
          }}
        >
          {tile.code}
        </Typography>
        {picked && <CheckCircle color="primary" sx={{ fontSize: '1.125rem' }} />}
      </Box>
      <Typography variant="caption" sx={{ fontWeight: 600, letterSpacing: 0 }}>
        <StatusIcon sx={{ fontSize: '1.2em', verticalAlign: '-0.2em', mr: 0.25 }} />
        {tile.statusText}
      </Typography>
      {[tile.tenantName, tile.bookedText, tile.buildingName].map(
        (line) =>
          line && (
            <Typography key={line} variant="caption" noWrap>
              {line}
            </Typography>
          ),
      )}
      {!tile.tenantName && (tile.hasAc || tile.hasBathroom) && (
        <Box sx={{ display: 'flex', gap: 0.5, pt: 0.5 }}>
          {tile.hasAc && <AcUnit titleAccess="AC" sx={{ fontSize: '1rem' }} />}
          {tile.hasBathroom && <BathtubOutlined titleAccess="KM dalam" sx={{ fontSize: '1rem' }} />}
        </Box>
      )}
    </ButtonBase>
  )
}
