import { addDays, type Day, daysBetween } from '../../values/days'

export interface TimelineRow {
  id: string
  code: string
  typeName?: string | null
}

export interface TimelineStay {
  id: string
  rowId: string
  /** Both days belong to the stay. */
  from: Day
  to: Day
  label: string
  status: string
}

/** The stays that touch the days shown, the earliest first. */
export function staysBetween(stays: readonly TimelineStay[], firstDay: Day, days: number) {
  const lastDay = addDays(firstDay, days - 1)
  const order = ({ from, id }: TimelineStay) => `${from} ${id}`
  return stays
    .filter(({ from, to }) => to >= firstDay && from <= lastDay)
    .sort((a, b) => (order(a) < order(b) ? -1 : 1))
}

/** Stays that share a day lie in different lanes. They have to come in order. */
export function packStayLanes(stays: readonly TimelineStay[]): TimelineStay[][] {
  const lanes: TimelineStay[][] = []
  for (const stay of stays) {
    const free = lanes.find((lane) => lane.at(-1)!.to < stay.from)
    if (free) free.push(stay)
    else lanes.push([stay])
  }
  return lanes
}

const clamp = (value: number, min: number, max: number) => Math.min(Math.max(value, min), max)
const LINE = 1.5

export type BoardSizes = ReturnType<typeof boardSizes>

/** All sizes follow from the space there is and from how large the user wants to read. */
export function boardSizes(width: number, days: number, textScale: number) {
  const labelWidth = width < 600 ? 112 : 168
  return {
    labelWidth,
    dayWidth: clamp((width - labelWidth) / days, 56, 140),
    laneHeight: clamp(14 * textScale * 1.45 + 16, 48, 96),
    headHeight: (11 + 14) * textScale * LINE + 14,
    codeHeight: 2 * 14 * textScale * LINE + 8,
    typeHeight: 12 * textScale * LINE,
  }
}

export const rowHeight = (lanes: number, { typeName }: TimelineRow, sizes: BoardSizes) =>
  Math.max(
    Math.max(lanes, 1) * sizes.laneHeight + 8,
    sizes.codeHeight + (typeName ? sizes.typeHeight : 0),
  )

/** Where a stay lies in its row, and whether it goes on beyond the days shown. */
export function placeStay(
  { from, to }: TimelineStay,
  lane: number,
  firstDay: Day,
  days: number,
  { dayWidth, laneHeight }: BoardSizes,
) {
  const start = daysBetween(firstDay, from)
  const end = daysBetween(firstDay, to)
  const startIndex = Math.max(start, 0)
  const endIndex = Math.min(end, days - 1)
  return {
    left: startIndex * dayWidth + 2,
    top: lane * laneHeight + 4,
    width: (endIndex - startIndex + 1) * dayWidth - 4,
    height: laneHeight - 4,
    startsEarlier: start < startIndex,
    endsLater: end > endIndex,
  }
}
