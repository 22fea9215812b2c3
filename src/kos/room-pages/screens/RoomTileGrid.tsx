/*
 * Lays the rooms of a house out as a list of rows, floor by floor, and lets a virtual list draw
 * them. Each floor becomes a header row, followed by rows of tiles unless it is folded. The number
 * of columns follows the window width and the letter size, and a change in it cuts the rows anew.
 * Picking and folding belong to the caller, whose callbacks are passed down to the tiles and
 * headers.
 */
import ExpandLess from '@mui/icons-material/ExpandLess'
import ExpandMore from '@mui/icons-material/ExpandMore'
import { Box, ListItemButton, ListItemText } from '@mui/material'
import { memo, useMemo, useSyncExternalStore } from 'react'
import { remInPixels } from '../../../ui/element-width'
import { listItem, VirtualList } from '../../../ui/VirtualList'
import type { BoardFloor, RoomTile as Tile } from '../../rooms/room-board'
import { RoomTile } from './RoomTile'

interface TileActions {
  /**
   * Ids of the picked rooms. An empty list means that nothing is being picked, and the tiles then
   * get undefined instead of false.
   */
  picked: readonly string[]
  onTap: (id: string) => void
  onLongPress: ((id: string) => void) | undefined
}

interface RoomTileGridProps extends TileActions {
  floors: readonly BoardFloor[]
  /**
   * A dependency of the rows, so it must change its identity when the folding changes, and should
   * keep it otherwise.
   */
  isFolded: (floor: BoardFloor) => boolean
  onFold: (floor: BoardFloor) => void
}

/**
 * These heights are what the virtual list is told about its rows, so they have to match what is
 * drawn. A header uses this one as its minHeight.
 */
const FLOOR_HEIGHT = 64
/**
 * A tile's minHeight of 80 and the padding of 1 below the row, which is 8px at MUI's default
 * spacing. Changing either in the styles means changing this as well.
 */
const TILES_HEIGHT = 88

/** Only the rows in sight are drawn: a house may have hundreds of rooms. */
export function RoomTileGrid({ floors, isFolded, onFold, ...actions }: RoomTileGridProps) {
  // The snapshot is a plain number, so a resize that leaves the column count the same causes no
  // new render.
  const columns = useSyncExternalStore(onResize, columnsThatFit)
  // Kept between renders because the tile arrays are sliced anew on each run, which would defeat
  // the memo on TileRow.
  const rows = useMemo(
    () =>
      floors.flatMap((floor): BoardRow[] => [
        { floor },
        ...(isFolded(floor) ? [] : runsOf(floor, columns)),
      ]),
    [floors, isFolded, columns],
  )
  return (
    <VirtualList id="board-list" items={rows} keyOf={keyOfRow} height={heightOfRow} rowsHoldItems>
      {({ floor, tiles, start = 0 }) =>
        tiles ? (
          <TileRow
            tiles={tiles}
            start={start}
            count={floor.tiles.length}
            columns={columns}
            {...actions}
          />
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
  /** Where on the floor the first of them stands. */
  start?: number
}

/**
 * Defined outside the component so that its identity is stable; useSyncExternalStore would
 * otherwise subscribe again on each render.
 */
function onResize(changed: () => void) {
  window.addEventListener('resize', changed)
  return () => window.removeEventListener('resize', changed)
}

const SMALLEST_TILE_REM = 5

/** Large letters need wide tiles: "Perbaikan" has to stand in one. */
function columnsThatFit() {
  // The wanted count comes from the width alone: 3 columns, 5 from 480px, 6 from 720px.
  const wanted = innerWidth >= 720 ? 6 : innerWidth >= 480 ? 5 : 3
  // How many of the smallest tiles fit beside 32px of margin. At 360px wide and 16px per rem that
  // is 328 / 80, so 4, and the wanted 3 stands. At 32px per rem it is 328 / 160, so 2 columns.
  const room = Math.floor((innerWidth - 32) / (SMALLEST_TILE_REM * remInPixels()))
  // At least 1, since runsOf divides by this number.
  return Math.max(Math.min(wanted, room), 1)
}

/**
 * A row of tiles goes by the id of its first room, a header by its floor number. The prefix keeps
 * the two kinds apart.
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
  <Box role="listitem">
    <ListItemButton
      onClick={() => onFold(floor)}
      aria-expanded={!isFolded}
      data-testid={`board-floor-${floor.floor}`}
      sx={{ px: 1, minHeight: FLOOR_HEIGHT }}
    >
      <ListItemText primary={floor.title} secondary={floor.subtitle} />
      {isFolded ? <ExpandMore /> : <ExpandLess />}
    </ListItemButton>
  </Box>
))

interface TileRowProps extends TileActions {
  tiles: Tile[]
  start: number
  /** All rooms of the floor. */
  count: number
  columns: number
}

/**
 * The memo holds only while the props keep their identity, so picked and the callbacks should not
 * be rebuilt on each render of the caller. Position and count are passed to listItem because just
 * part of the floor may be in the page at a time. A missing onLongPress stays undefined and is not
 * wrapped in a function.
 */
const TileRow = memo(
  ({ tiles, start, count, columns, picked, onTap, onLongPress }: TileRowProps) => (
    <Box
      sx={{
        display: 'grid',
        gridTemplateColumns: `repeat(${columns}, minmax(0, 1fr))`,
        gap: 1,
        pb: 1,
      }}
    >
      {tiles.map((tile, index) => (
        <Box key={tile.id} {...listItem(start + index, count)} sx={{ display: 'grid' }}>
          <RoomTile
            tile={tile}
            picked={picked.length > 0 ? picked.includes(tile.id) : undefined}
            onTap={() => onTap(tile.id)}
            onLongPress={onLongPress && (() => onLongPress(tile.id))}
          />
        </Box>
      ))}
    </Box>
  ),
)

/**
 * Cuts a floor into rows of the given length. Seven rooms in 3 columns make ceil(7 / 3) = 3 rows,
 * starting at 0, 3 and 6, the last with one room. A floor without rooms gives no rows, so only its
 * header remains.
 */
const runsOf = (floor: BoardFloor, length: number): BoardRow[] =>
  Array.from({ length: Math.ceil(floor.tiles.length / length) }, (_, run) => ({
    floor,
    start: run * length,
    tiles: floor.tiles.slice(run * length, (run + 1) * length),
  }))
