/*
 * Shows the rooms as tiles by floor, with a filter, floors that fold and a way to pick several
 * rooms. Which rooms are shown depends on the address, while the picks are state of the board
 * itself. A tap opens a room until a long press has picked one; from then on taps add and remove
 * picks, and the bar for changing them appears. The board can stand on its own page or inside
 * another.
 */
import AddHomeOutlined from '@mui/icons-material/AddHomeOutlined'
import AutoFixHigh from '@mui/icons-material/AutoFixHigh'
import ViewTimelineOutlined from '@mui/icons-material/ViewTimelineOutlined'
import { Button, IconButton } from '@mui/material'
import { useState } from 'react'
import { Link, useNavigate, useSearchParams } from 'react-router'
import { useBackToClose } from '../../../ui/back-to-close'
import { useCore } from '../../../ui/core'
import { FilterBar } from '../../../ui/FilterBar'
import { EmptyMessage, Loaded } from '../../../ui/Loaded'
import { Page } from '../../../ui/Page'
import type { BoardFilter, BoardFloor, RoomBoard } from '../../rooms/room-board'
import { PickedBar } from './PickedBar'
import { notePickingKnown, PickingHint } from './PickingHint'
import { RoomTileGrid } from './RoomTileGrid'

export function Component() {
  // Read here as well as in the part below, for the buttons in the title bar; they stay away until
  // the data has come.
  const board = useCore((core) => core.rooms.board)
  return (
    <Page
      title="Papan kamar"
      width={960}
      actions={
        <>
          {board.data?.hasTimeline && (
            <IconButton
              component={Link}
              to="/kamar/lini-waktu"
              aria-label="Lini waktu kamar"
              data-testid="board-timeline"
            >
              <ViewTimelineOutlined />
            </IconButton>
          )}
          {board.data?.canSetUp && (
            <IconButton
              component={Link}
              to="/kamar/tambah"
              aria-label="Tambah kamar"
              data-testid="board-add"
            >
              <AddHomeOutlined />
            </IconButton>
          )}
        </>
      }
    >
      <RoomBoardPart />
    </Page>
  )
}

/** The board without a page, as a part of the home. */
export function RoomBoardPart() {
  const board = useCore((core) => core.rooms.board)
  return <Loaded from={board}>{(loaded) => <Board board={loaded} />}</Loaded>
}

/** The filter and the folded floors lie in the address: who comes back from a room finds them. */
function useBoardView(filters: BoardFilter[]) {
  const [params, setParams] = useSearchParams()
  // Filtering and folding replace the history entry, so going back leaves the board instead of
  // undoing each tap, and the page does not jump to the top.
  const replace = { replace: true, preventScrollReset: true }
  // The key is repeated for each folded floor: tutup=1&tutup=3 folds floors 1 and 3.
  const folded = params.getAll('tutup')
  // A missing or unknown key in the address falls back to the first filter.
  return {
    filter: (filters.find(({ key }) => key === params.get('pilih')) ?? filters[0]) as BoardFilter,
    chooseFilter: (key: string) =>
      setParams((old) => {
        old.set('pilih', key)
        return old
      }, replace),
    isFolded: ({ floor }: BoardFloor) => folded.includes(String(floor)),
    fold: ({ floor }: BoardFloor) =>
      setParams((old) => {
        // The second argument matters: without it, opening one floor would open them all.
        if (folded.includes(String(floor))) old.delete('tutup', String(floor))
        else old.append('tutup', String(floor))
        return old
      }, replace),
  }
}

function Board({ board }: { board: RoomBoard }) {
  const view = useBoardView(board.filters)
  // Choosing another filter does not empty this, so picked rooms may be out of sight and still
  // count in the bar.
  const [picked, setPicked] = useState<readonly string[]>([])
  const navigate = useNavigate()
  const unpick = () => setPicked([])
  // While rooms are picked, the way back is tied to dropping the picks.
  useBackToClose(picked.length > 0, unpick)

  const tap = (id: string) => {
    // Removing the last pick brings back the first meaning of a tap.
    if (picked.length === 0) navigate(`/kamar/${id}`)
    else setPicked(picked.includes(id) ? picked.filter((other) => other !== id) : [...picked, id])
  }

  const pick = (id: string) => {
    notePickingKnown()
    // A second long press on the same room changes nothing; a tap is what removes it.
    if (!picked.includes(id)) setPicked([...picked, id])
  }

  // Long presses are passed on just to those who may set up rooms. For others picked stays empty,
  // so a tap opens the room and the bar does not appear.
  return (
    <>
      <FilterBar
        options={board.filters.map(({ key, label }) => ({ value: key, label }))}
        value={view.filter.key}
        onChange={view.chooseFilter}
        testId="board-filter"
      />
      {board.canSetUp && !board.isEmpty && <PickingHint />}
      {board.isEmpty ? (
        <>
          <EmptyMessage>
            Belum ada kamar. Atur kos Anda dulu: jumlah lantai, kamar, dan harga.
          </EmptyMessage>
          {board.canSetUp && (
            <Button
              fullWidth
              variant="contained"
              startIcon={<AutoFixHigh />}
              component={Link}
              to="/atur-kos"
              data-testid="board-setup"
            >
              Atur kos
            </Button>
          )}
        </>
      ) : view.filter.floors.length === 0 ? (
        <EmptyMessage>Tidak ada kamar di pilihan ini.</EmptyMessage>
      ) : (
        <RoomTileGrid
          floors={view.filter.floors}
          isFolded={view.isFolded}
          onFold={view.fold}
          picked={picked}
          onTap={tap}
          onLongPress={board.canSetUp ? pick : undefined}
        />
      )}
      {picked.length > 0 && <PickedBar picked={picked} onDone={unpick} />}
    </>
  )
}
