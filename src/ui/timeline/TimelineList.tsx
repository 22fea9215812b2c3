import Add from '@mui/icons-material/Add'
import CheckBoxOutlineBlank from '@mui/icons-material/CheckBoxOutlineBlank'
import { Box, Card, ListItemButton, ListItemIcon, ListItemText, Typography } from '@mui/material'
import { useWindowVirtualizer } from '@tanstack/react-virtual'
import { useLayoutEffect, useRef, useState } from 'react'
import { atMostLines } from '../at-most-lines'
import { staysBetween, type TimelineRow, type TimelineStay } from './board-layout'
import { stayDateRangeText } from './day-ranges'
import { petStayStatusStyle } from './stay-status'
import type { TimelineGridProps } from './TimelineGrid'

type TimelineListProps = Pick<
  TimelineGridProps,
  'rows' | 'stays' | 'firstDay' | 'days' | 'statusLabels' | 'onStayClick' | 'onDayClick'
>

/** The same rooms and stays as the board, one card a room. The page scrolls it. */
export function TimelineList(list: TimelineListProps) {
  const { rows, firstDay, days } = list
  const stays = staysBetween(list.stays, firstDay, days)
  const element = useRef<HTMLDivElement>(null)
  const [top, setTop] = useState(0)
  useLayoutEffect(() => setTop(element.current!.getBoundingClientRect().top + scrollY), [])
  const virtual = useWindowVirtualizer({
    count: rows.length,
    estimateSize: () => 112,
    getItemKey: (index) => rows[index]!.id,
    scrollMargin: top,
    gap: 8,
    overscan: 5,
  })
  return (
    <Box ref={element} sx={{ position: 'relative', height: virtual.getTotalSize() }}>
      {virtual.getVirtualItems().map(({ index, key, start }) => (
        <Box
          key={key}
          ref={virtual.measureElement}
          data-index={index}
          sx={{ position: 'absolute', insetInline: 0 }}
          style={{ transform: `translateY(${start - top}px)` }}
        >
          <RowCard row={rows[index]!} stays={stays} list={list} />
        </Box>
      ))}
    </Box>
  )
}

interface RowCardProps {
  row: TimelineRow
  stays: readonly TimelineStay[]
  list: TimelineListProps
}

function RowCard({ row, stays, list }: RowCardProps) {
  const { firstDay, statusLabels, onStayClick, onDayClick } = list
  const own = stays.filter(({ rowId }) => rowId === row.id)
  return (
    <Card data-testid={`kennel-list-${row.id}`}>
      <Typography variant="subtitle1" component="h2" sx={{ px: 2, pt: 1.5, fontWeight: 600 }}>
        {[row.code, row.typeName].filter(Boolean).join(' · ')}
      </Typography>
      {own.map(({ id, label, from, to, status }) => {
        const { icon: StatusIcon } = petStayStatusStyle(status)
        return (
          <ListItemButton
            key={id}
            onClick={() => onStayClick(id)}
            data-testid={`kennel-list-block-${id}`}
          >
            <ListItemIcon>
              <StatusIcon color="primary" />
            </ListItemIcon>
            <ListItemText slotProps={{ primary: { sx: atMostLines(2) } }}>
              {[label, stayDateRangeText(from, to), statusLabels[status] ?? status].join(' · ')}
            </ListItemText>
          </ListItemButton>
        )
      })}
      {own.length === 0 && (
        <ListItemButton onClick={() => onDayClick(row.id, firstDay)}>
          <ListItemIcon>
            <CheckBoxOutlineBlank color="primary" />
          </ListItemIcon>
          <ListItemText>Kosong</ListItemText>
          <Add color="action" />
        </ListItemButton>
      )}
    </Card>
  )
}
