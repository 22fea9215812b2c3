/*
 * Shows which stays lie on which days for the rooms, as a grid or, on narrow screens, as a list.
 * The first day and the choice of list live in the query string, read and written by
 * useTimelineView. Component turns them into a query, and Timeline draws the answer and sends page
 * turns back to the address, which starts the next query.
 */
import GridViewOutlined from '@mui/icons-material/GridViewOutlined'
import ListAlt from '@mui/icons-material/ListAlt'
import { Button, useMediaQuery } from '@mui/material'
import { keepPreviousData, useQuery } from '@tanstack/react-query'
import { useNavigate, useSearchParams } from 'react-router'
import { coreQuery, useCoreClient } from '../../../ui/core'
import { EmptyMessage, Loaded } from '../../../ui/Loaded'
import { Page } from '../../../ui/Page'
import { PeriodBar } from '../../../ui/timeline/PeriodBar'
import { TimelineGrid } from '../../../ui/timeline/TimelineGrid'
import { TimelineList } from '../../../ui/timeline/TimelineList'
import type { RoomTimeline } from '../../rooms/room-timeline'

export function Component() {
  // Decides two things: a wide screen asks for 14 days instead of 7, and it shows the grid even if
  // the address asks for the list. The choice stays in the address and counts again once the
  // screen is narrow.
  const isWide = useMediaQuery('(min-width:600px)')
  const view = useTimelineView()
  const call = useCoreClient().rooms.timeline
  // While a page is turned, the one before stays: the board would lose its place.
  const timeline = useQuery({
    ...coreQuery(call, view.firstDay, isWide ? 14 : 7),
    placeholderData: keepPreviousData,
  })
  return (
    <Page
      title="Lini waktu kamar"
      width={1200}
      actions={
        !isWide && (
          <Button
            startIcon={view.isList ? <GridViewOutlined /> : <ListAlt />}
            onClick={view.toggleList}
            data-testid="timeline-toggle"
          >
            {view.isList ? 'Papan' : 'Daftar'}
          </Button>
        )
      }
    >
      <Loaded from={timeline}>
        {(loaded) => (
          <Timeline timeline={loaded} isList={view.isList && !isWide} onTurn={view.turnTo} />
        )}
      </Loaded>
    </Page>
  )
}

/** Lies in the address: who comes back from a room finds the same days. */
function useTimelineView() {
  const [params, setParams] = useSearchParams()
  // Changes one key and leaves the other, so turning a page keeps the list and toggling keeps the
  // days. With replace, paging adds no history entries, and one step back leaves the timeline
  // however many pages were turned.
  const change = (key: string, value: string | null) =>
    setParams(
      (old) => {
        if (value === null) old.delete(key)
        else old.set(key, value)
        return old
      },
      { replace: true, preventScrollReset: true },
    )
  // Only the presence of the key counts, not its value; the '1' written below is just something to
  // store.
  const isList = params.has('daftar')
  // firstDay is null while the address names no day, and goes to the core like that.
  return {
    firstDay: params.get('mulai'),
    isList,
    turnTo: (day: string) => change('mulai', day),
    toggleList: () => change('daftar', isList ? null : '1'),
  }
}

interface TimelineProps {
  timeline: RoomTimeline
  isList: boolean
  onTurn: (firstDay: string) => void
}

function Timeline({ timeline, isList, onTurn }: TimelineProps) {
  const navigate = useNavigate()
  // The two turning days are taken out, so that the rest can be spread into the grid, the bar and
  // the list as it is.
  const { previous, next, ...shown } = timeline
  if (shown.rows.length === 0) return <EmptyMessage>Belum ada kamar.</EmptyMessage>
  // Without a previous or next day the handler does nothing, so the view cannot turn past what the
  // core offers.
  const turning = {
    onPrevious: () => previous && onTurn(previous),
    onNext: () => next && onTurn(next),
  }
  // A stay opens its lease, while a day opens the room it belongs to.
  const opening = {
    onStayClick: (leaseId: string) => navigate(`/kontrak/${leaseId}`),
    onDayClick: (roomId: string) => navigate(`/kamar/${roomId}`),
  }
  // The grid takes the turning handlers itself; the list does not, so a PeriodBar is set above it.
  if (!isList) return <TimelineGrid {...shown} {...turning} {...opening} />
  return (
    <>
      <PeriodBar {...shown} {...turning} />
      <TimelineList {...shown} {...opening} />
    </>
  )
}
