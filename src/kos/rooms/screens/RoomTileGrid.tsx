import ExpandLess from '@mui/icons-material/ExpandLess'
import ExpandMore from '@mui/icons-material/ExpandMore'
import { Box, ListItemButton, ListItemText, useMediaQuery } from '@mui/material'
import { useWindowVirtualizer, type VirtualItem } from '@tanstack/react-virtual'
import { memo, useLayoutEffect, useMemo, useRef, useState } from 'react'
import type { BoardFloor, RoomTile as Tile } from '../room-board'
import { RoomTile } from './RoomTile'

interface TileActions {
  picked: readonly string[]
  onTap: (id: string) => void
  onLongPress: ((id: string) => void) | undefined
}

interface RoomTileGridProps extends TileActions {
  floors: readonly BoardFloor[]
  isFolded: (floor: BoardFloor) => boolean
  onFold: (floor: BoardFloor) => void
}

const FLOOR_HEIGHT = 64
const TILES_HEIGHT = 88

// Who comes back from a room finds the place again only if the rows above are as high as before.
let lastHeights: VirtualItem[] = []

/** Only the rows in sight are drawn: a house may have hundreds of rooms. */
export function RoomTileGrid({ floors, isFolded, onFold, ...actions }: RoomTileGridProps) {
  const isMedium = useMediaQuery('(min-width:480px)')
  const isLarge = useMediaQuery('(min-width:720px)')
  const columns = isLarge ? 6 : isMedium ? 5 : 3
  const rows = useMemo(
    () =>
      floors.flatMap((floor): { floor: BoardFloor; tiles?: Tile[] }[] => [
        { floor },
        ...(isFolded(floor) ? [] : runsOf(floor.tiles, columns).map((tiles) => ({ floor, tiles }))),
      ]),
    [floors, isFolded, columns],
  )
  const list = useRef<HTMLDivElement>(null)
  const [top, setTop] = useState(0)
  useLayoutEffect(() => setTop(list.current?.offsetTop ?? 0), [])
  const virtual = useWindowVirtualizer({
    count: rows.length,
    estimateSize: (index) => (rows[index]?.tiles ? TILES_HEIGHT : FLOOR_HEIGHT),
    getItemKey: (index) => {
      const { floor, tiles } = rows[index] ?? {}
      return tiles?.[0]?.id ?? `floor-${floor?.floor}`
    },
    scrollMargin: top,
    // The way back from a room has scrolled the page by the time it matters.
    initialOffset: undefined,
    initialMeasurementsCache: lastHeights,
    overscan: 6,
  })
  useLayoutEffect(
    () => () => {
      lastHeights = virtual.takeSnapshot()
    },
    [virtual],
  )

  return (
    <Box
      ref={list}
      data-testid="board-list"
      style={{ height: virtual.getTotalSize() }}
      sx={{ position: 'relative' }}
    >
      {virtual.getVirtualItems().map(({ key, index, start }) => {
        const { floor, tiles } = rows[index] as (typeof rows)[number]
        return (
          <div
            key={key}
            ref={virtual.measureElement}
            data-index={index}
            style={{
              position: 'absolute',
              width: '100%',
              transform: `translateY(${start - top}px)`,
            }}
          >
            {tiles ? (
              <TileRow tiles={tiles} columns={columns} {...actions} />
            ) : (
              <FloorHeader floor={floor} isFolded={isFolded(floor)} onFold={onFold} />
            )}
          </div>
        )
      })}
    </Box>
  )
}

interface FloorHeaderProps {
  floor: BoardFloor
  isFolded: boolean
  onFold: (floor: BoardFloor) => void
}

// Both are drawn once, however often the page scrolls.
const FloorHeader = memo(({ floor, isFolded, onFold }: FloorHeaderProps) => (
  <ListItemButton
    onClick={() => onFold(floor)}
    aria-expanded={!isFolded}
    data-testid={`board-floor-${floor.floor}`}
    sx={{ px: 1, minHeight: FLOOR_HEIGHT }}
  >
    <ListItemText primary={floor.title} secondary={floor.subtitle} />
    {isFolded ? <ExpandMore /> : <ExpandLess />}
  </ListItemButton>
))

const TileRow = memo(
  ({
    tiles,
    columns,
    picked,
    onTap,
    onLongPress,
  }: TileActions & { tiles: Tile[]; columns: number }) => (
    <Box
      sx={{
        display: 'grid',
        gridTemplateColumns: `repeat(${columns}, minmax(0, 1fr))`,
        gap: 1,
        pb: 1,
      }}
    >
      {tiles.map((tile) => (
        <RoomTile
          key={tile.id}
          tile={tile}
          picked={picked.includes(tile.id)}
          onTap={() => onTap(tile.id)}
          onLongPress={onLongPress && (() => onLongPress(tile.id))}
        />
      ))}
    </Box>
  ),
)

const runsOf = <T,>(items: readonly T[], length: number): T[][] =>
  Array.from({ length: Math.ceil(items.length / length) }, (_, run) =>
    items.slice(run * length, (run + 1) * length),
  )
