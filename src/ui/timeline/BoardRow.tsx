/*
 * Draws one room's line on the board: a button for each shown day, and over them a block for each
 * stay. The lane a stay was packed into decides its height in the row, and `placeStay` turns its
 * dates into pixels. Days and stays are siblings, so a click on a stay does not also count as a
 * click on the day below it.
 */
import ChevronLeft from '@mui/icons-material/ChevronLeft'
import ChevronRight from '@mui/icons-material/ChevronRight'
import { memo } from 'react'
import { type Day, shortDateText } from '../../values/days'
import { type BoardSizes, placeStay, type TimelineRow, type TimelineStay } from './board-layout'
import { petStayStatusStyle } from './stay-status'
import type { TimelineGridProps } from './TimelineGrid'

/**
 * `memo` compares these by reference. Scrolling leaves them as they were, but a new `board`
 * object, as after a render of the grid's parent, draws the row again.
 */
interface BoardRowProps {
  row: TimelineRow
  lanes: readonly TimelineStay[][]
  top: number
  height: number
  shownDays: readonly Day[]
  sizes: BoardSizes
  board: TimelineGridProps
}

/** The days of one room; keeps what it drew while the board scrolls. */
export const BoardRow = memo((props: BoardRowProps) => {
  const { row, lanes, top, height, shownDays, sizes, board } = props
  return (
    <div className="days" style={{ top, height }} data-testid={`kennel-row-${row.id}`}>
      {shownDays.map((day) => (
        <button
          key={day}
          type="button"
          className="day"
          aria-label={`${row.code}, ${shortDateText(day)}`}
          aria-current={day === board.today && 'date'}
          onClick={() => board.onDayClick(row.id, day)}
          style={{ width: sizes.dayWidth }}
          data-testid={`kennel-cell-${row.id}-${day}`}
        />
      ))}
      {lanes.flatMap((lane, index) =>
        lane.map((stay) => (
          <StayBlock key={stay.id} stay={stay} lane={index} sizes={sizes} board={board} />
        )),
      )}
    </div>
  )
})

interface StayBlockProps {
  stay: TimelineStay
  lane: number
  sizes: BoardSizes
  board: TimelineGridProps
}

function StayBlock({ stay, lane, sizes, board }: StayBlockProps) {
  const { firstDay, days, statusLabels, onStayClick } = board
  // The two flags are taken out so that `place` holds nothing but CSS properties and can be spread
  // into the style.
  const { startsEarlier, endsLater, ...place } = placeStay(stay, lane, firstDay, days, sizes)
  const { icon: StatusIcon, ...colors } = petStayStatusStyle(stay.status)
  // With days of 56 pixels, a stay of one day is 52 wide and goes without arrows; one of two days
  // is 108 and has room for them.
  const hasRoom = place.width >= 96
  // A side that is cut off by the shown days gets square corners: a stay that began earlier has a
  // radius of 0 on the left and 8 on the right.
  const [start, end] = [startsEarlier, endsLater].map((cut) => (cut ? 0 : 8))
  return (
    <button
      type="button"
      className="stay"
      aria-label={`${stay.label}, ${statusLabels[stay.status] ?? stay.status}`}
      onClick={() => onStayClick(stay.id)}
      style={{ ...place, ...colors, borderRadius: `${start}px ${end}px ${end}px ${start}px` }}
      data-testid={`kennel-block-${stay.id}`}
    >
      {startsEarlier && hasRoom && <ChevronLeft titleAccess="Mulai sebelumnya" />}
      <StatusIcon />
      <span>{stay.label}</span>
      {endsLater && hasRoom && <ChevronRight titleAccess="Berlanjut" />}
    </button>
  )
}
