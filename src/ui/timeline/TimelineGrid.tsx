/*
 * Lays rooms out against days in one scrolling box, whose heading and room names stay in sight.
 * The measured width gives the sizes, the stays are packed into lanes for each room, and the lanes
 * give the row heights. From these heights the virtualizer picks the rows near the visible part,
 * and only those are drawn. Names and days are separate columns that share the same offsets, which
 * keeps them level. The memoized values also keep their identity while scrolling, which lets
 * `BoardRow` skip its work.
 */
import { styled } from '@mui/material'
import { useVirtualizer } from '@tanstack/react-virtual'
import { useLayoutEffect, useMemo, useRef } from 'react'
import { addDays, type Day, parseYmd } from '../../values/days'
import { atMostLines } from '../at-most-lines'
import { useElementWidth } from '../element-width'
import { BoardRow } from './BoardRow'
import {
  boardSizes,
  packStayLanes,
  rowHeight,
  staysBetween,
  type TimelineRow,
  type TimelineStay,
} from './board-layout'
import { PeriodBar } from './PeriodBar'

export interface TimelineGridProps {
  rows: readonly TimelineRow[]
  stays: readonly TimelineStay[]
  /**
   * The board never changes the period itself: `onPrevious` and `onNext` ask the owner for another
   * first day.
   */
  firstDay: Day
  days: number
  today: Day
  /** By status; one without a label shows its code. */
  statusLabels: Readonly<Record<string, string>>
  onPrevious: () => void
  onNext: () => void
  onStayClick: (stayId: string) => void
  onDayClick: (rowId: string, day: Day) => void
}

/** Rooms by days, with a bar for each stay. */
export function TimelineGrid(board: TimelineGridProps) {
  const { rows, stays, firstDay, days, today, onPrevious, onNext } = board
  const scroller = useRef<HTMLDivElement>(null)
  const width = useElementWidth(scroller)
  // Days have a minimum width, so the board can be wider than its box. At 360 pixels and 7 days it
  // is 112 + 7 * 56 = 504 wide, and scrolls sideways.
  const sizes = useMemo(() => boardSizes(width, days, textScale()), [width, days])
  // Kept between renders because a fresh array would make each `BoardRow` draw again.
  const shownDays = useMemo(
    () => Array.from({ length: days }, (_, index) => addDays(firstDay, index)),
    [firstDay, days],
  )
  // The stays are sorted once for the whole board. Filtering by room keeps that order, which
  // `packStayLanes` relies on. A room without stays has no lanes but still gets the height of one,
  // so its days can be clicked.
  const packed = useMemo(() => {
    const shown = staysBetween(stays, firstDay, days)
    return rows.map((row) => {
      const lanes = packStayLanes(shown.filter(({ rowId }) => rowId === row.id))
      return { row, lanes, height: rowHeight(lanes.length, row, sizes) }
    })
  }, [rows, stays, firstDay, days, sizes])

  const virtual = useVirtualizer({
    count: packed.length,
    // Asked for later, as the element does not exist yet during the first render.
    getScrollElement: () => scroller.current,
    // No row is measured in the page, so this is the final height and not a guess. The virtualizer
    // remembers sizes, which is why the effect below has it forget them when `packed` changes;
    // otherwise rows would keep the offsets of the former rooms or period.
    estimateSize: (index) => packed[index]!.height,
    overscan: 8,
  })
  // biome-ignore lint/correctness/useExhaustiveDependencies: other rows have other heights
  useLayoutEffect(() => virtual.measure(), [virtual, packed])

  // `start` is the distance from the top of the full list, drawn or not. Both columns are placed
  // absolutely by it inside a box of the total height.
  const shownRows = virtual
    .getVirtualItems()
    .map(({ index, start }) => ({ ...packed[index]!, top: start }))

  return (
    <div style={{ minWidth: 0 }}>
      <PeriodBar firstDay={firstDay} days={days} onPrevious={onPrevious} onNext={onNext} />
      <Board ref={scroller} data-testid="kennel-hscroll">
        <div style={{ width: sizes.labelWidth + days * sizes.dayWidth }}>
          <div className="head" style={{ height: sizes.headHeight }}>
            <div className="labels" style={{ width: sizes.labelWidth }}>
              <div className="label" style={{ height: sizes.headHeight }}>
                Kamar
              </div>
            </div>
            {shownDays.map((day) => (
              <div
                key={day}
                className="day"
                aria-current={day === today && 'date'}
                style={{ width: sizes.dayWidth }}
              >
                {weekdays[parseYmd(day).getUTCDay()]}
                <b>{Number(day.slice(8))}</b>
              </div>
            ))}
          </div>
          <div style={{ display: 'flex', height: virtual.getTotalSize() }}>
            <div className="labels" style={{ width: sizes.labelWidth }}>
              {shownRows.map(({ row, top, height }) => (
                <div
                  key={row.id}
                  className="label"
                  style={{ top, height }}
                  data-testid={`kennel-name-${row.id}`}
                >
                  <b>{row.code}</b>
                  {row.typeName && <small>{row.typeName}</small>}
                </div>
              ))}
            </div>
            <div style={{ position: 'relative' }}>
              {shownRows.map((shown) => (
                <BoardRow
                  key={shown.row.id}
                  {...shown}
                  shownDays={shownDays}
                  sizes={sizes}
                  board={board}
                />
              ))}
            </div>
          </div>
        </div>
      </Board>
    </div>
  )
}

/**
 * Sunday comes first because `getUTCDay` counts from 0 on Sunday: 2 March 2026, a Monday, gives 1
 * and so 'Sen'.
 */
const weekdays = ['Min', 'Sen', 'Sel', 'Rab', 'Kam', 'Jum', 'Sab']

/**
 * 1 at a root font size of 16 pixels, 1.25 at 20. A function, so that the page is asked during a
 * render and not when the module loads.
 */
const textScale = () => Number.parseFloat(getComputedStyle(document.documentElement).fontSize) / 16

const line = '1px solid var(--mui-palette-divider)'
/**
 * Has to be opaque: the days slide below the sticky heading and room names, and would show through
 * them.
 */
const background = 'var(--mui-palette-background-default)'
/**
 * Marks today, faintly down the column and in full behind its number in the heading, and outlines
 * the button that has the focus.
 */
const main = 'var(--mui-palette-primary-main)'

// One style for all: hundreds of cells with a style of their own would make scrolling stutter.
const Board = styled('div')({
  overflow: 'auto',
  // The page's title, the period and the margins stay in sight; a phone that lies scrolls the page.
  maxHeight: 'max(320px, calc(100dvh - 152px))',
  borderRadius: 12,
  // Rows that scroll out would shine through a border.
  boxShadow: '0 0 0 1px var(--mui-palette-divider)',
  fontSize: '0.875rem',
  lineHeight: 1.5,

  'button:focus-visible': { outline: `3px solid ${main}`, outlineOffset: -3 },

  '.head': { position: 'sticky', top: 0, zIndex: 2, display: 'flex', background },
  '.labels': { position: 'sticky', left: 0, zIndex: 1, flexShrink: 0 },
  '.label': {
    position: 'absolute',
    boxSizing: 'border-box',
    width: '100%',
    padding: '0 8px',
    borderRight: line,
    borderBottom: line,
    background,
    display: 'grid',
    alignContent: 'center',
    b: {
      ...atMostLines(2),
      overflowWrap: 'anywhere',
      fontWeight: 600,
    },
    small: {
      overflow: 'hidden',
      whiteSpace: 'nowrap',
      textOverflow: 'ellipsis',
      fontSize: '0.75rem',
      color: 'var(--mui-palette-text-secondary)',
    },
  },

  '.days': { position: 'absolute', display: 'flex' },
  '.day': {
    boxSizing: 'border-box',
    padding: 0,
    border: 0,
    borderRight: line,
    borderBottom: line,
    background: 'none',
    cursor: 'pointer',
    '&[aria-current=date]': { background: `color-mix(in srgb, ${main} 6%, transparent)` },
  },
  '.head .day': {
    display: 'grid',
    alignContent: 'center',
    justifyItems: 'center',
    background: 'none',
    cursor: 'auto',
    fontSize: '0.6875rem',
    color: 'var(--mui-palette-text-secondary)',
    b: {
      minWidth: '2.25em',
      borderRadius: 12,
      textAlign: 'center',
      fontSize: '0.875rem',
      color: 'var(--mui-palette-text-primary)',
    },
    '&[aria-current=date]': {
      fontWeight: 700,
      color: main,
      b: { background: main, color: 'var(--mui-palette-primary-contrastText)' },
    },
  },

  '.stay': {
    position: 'absolute',
    boxSizing: 'border-box',
    padding: '0 6px',
    border: 0,
    display: 'flex',
    alignItems: 'center',
    gap: 2,
    font: 'inherit',
    cursor: 'pointer',
    svg: { fontSize: 16 },
    span: {
      overflow: 'hidden',
      whiteSpace: 'nowrap',
      textOverflow: 'ellipsis',
      marginRight: 'auto',
    },
  },
})
