/*
 * Draws the room board as one virtual list in which floor headers and rows of tiles alternate. The
 * floors are flattened into rows that fit the width of the screen, and a folded floor gives its
 * header only. Folding and picking are state of the caller, which hears of them through the
 * callbacks.
 */
import ExpandLess from '@mui/icons-material/ExpandLess'
import ExpandMore from '@mui/icons-material/ExpandMore'
import { Box, ListItemButton, ListItemText, useMediaQuery } from '@mui/material'
import { memo, useMemo } from 'react'
import { VirtualList } from '../../../ui/VirtualList'
import type { BoardFloor, RoomTile as Tile } from '../room-board'
import { RoomTile } from './RoomTile'

interface TileActions {
  picked: readonly string[]
  onTap: (id: string) => void
  /**
   * undefined switches long pressing off, and the tiles then get no handler.
   */
  onLongPress: ((id: string) => void) | undefined
}

interface RoomTileGridProps extends TileActions {
  floors: readonly BoardFloor[]
  isFolded: (floor: BoardFloor) => boolean
  onFold: (floor: BoardFloor) => void
}

/**
 * The list reckons with these heights instead of measuring, so they have to match what the rows
 * really take up. The tile height includes the gap below the row.
 */
const FLOOR_HEIGHT = 64
const TILES_HEIGHT = 88

/** Only the rows in sight are drawn: a house may have hundreds of rooms. */
export function RoomTileGrid({ floors, isFolded, onFold, ...actions }: RoomTileGridProps) {
  const isMedium = useMediaQuery('(min-width:480px)')
  const isLarge = useMediaQuery('(min-width:720px)')
  // A wide screen matches both queries, so the larger one is asked first: 800 px gives 6 columns,
  // 500 px gives 5 and 400 px gives 3.
  const columns = isLarge ? 6 : isMedium ? 5 : 3
  // With 3 columns an open floor of 7 rooms becomes a header and three rows. isFolded is a
  // dependency, so the caller must pass a new function when the folding changes and the same one
  // otherwise.
  const rows = useMemo(
    () =>
      floors.flatMap((floor): BoardRow[] => [
        { floor },
        ...(isFolded(floor) ? [] : runsOf(floor.tiles, columns).map((tiles) => ({ floor, tiles }))),
      ]),
    [floors, isFolded, columns],
  )
  return (
    <VirtualList id="board-list" items={rows} keyOf={keyOfRow} height={heightOfRow}>
      {({ floor, tiles }) =>
        tiles ? (
          <TileRow tiles={tiles} columns={columns} {...actions} />
        ) : (
          <FloorHeader floor={floor} isFolded={isFolded(floor)} onFold={onFold} />
        )
      }
    </VirtualList>
  )
}

interface BoardRow {
  floor: BoardFloor
  /** undefined: the row names the floor. */
  tiles?: Tile[]
}

/**
 * A row of tiles goes by its first room, which is unique as long as a room is on the board once.
 * The prefix keeps floor keys apart from room ids.
 */
const keyOfRow = ({ floor, tiles }: BoardRow) => tiles?.[0]?.id ?? `floor-${floor.floor}`
const heightOfRow = ({ tiles }: BoardRow) => (tiles ? TILES_HEIGHT : FLOOR_HEIGHT)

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

/**
 * The memo holds only while the props stay the same objects, so picked and the handlers should not
 * be made anew on each render. A change in picked redraws all rows in sight.
 */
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

/**
 * Cuts a list into runs of the given length, the last one possibly shorter: 7 items by 3 give 3, 3
 * and 1. An empty list gives no runs.
 */
const runsOf = <T,>(items: readonly T[], length: number): T[][] =>
  Array.from({ length: Math.ceil(items.length / length) }, (_, run) =>
    items.slice(run * length, (run + 1) * length),
  )
