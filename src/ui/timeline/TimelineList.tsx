/*
 * Shows the board's period as a list of cards, one for each room, with the stays that touch the
 * shown days. The stays are narrowed down and sorted once, and each card then picks its own.
 * Clicks go to the same callbacks as on the board, so an owner can offer either view with the same
 * data.
 */
import Add from '@mui/icons-material/Add'
import CheckBoxOutlineBlank from '@mui/icons-material/CheckBoxOutlineBlank'
import { Card, List, ListItemButton, ListItemIcon, ListItemText, Typography } from '@mui/material'
import { atMostLines } from '../at-most-lines'
import { VirtualList } from '../VirtualList'
import { staysBetween, type TimelineRow, type TimelineStay } from './board-layout'
import { stayDateRangeText } from './day-ranges'
import { petStayStatusStyle } from './stay-status'
import type { TimelineGridProps } from './TimelineGrid'

/**
 * Today and the paging callbacks are left out: the list neither marks a day nor turns the period.
 */
type TimelineListProps = Pick<
  TimelineGridProps,
  'rows' | 'stays' | 'firstDay' | 'days' | 'statusLabels' | 'onStayClick' | 'onDayClick'
>

/** The same rooms and stays as the board, one card a room. The page scrolls it. */
export function TimelineList(list: TimelineListProps) {
  const { rows, firstDay, days } = list
  const stays = staysBetween(list.stays, firstDay, days)
  return (
    <VirtualList id="kennel-list" items={rows} keyOf={({ id }) => id} height={() => 112} gap={8}>
      {(row) => <RowCard row={row} stays={stays} list={list} />}
    </VirtualList>
  )
}

interface RowCardProps {
  row: TimelineRow
  /**
   * Those of all rooms, already limited to the shown days.
   */
  stays: readonly TimelineStay[]
  list: TimelineListProps
}

function RowCard({ row, stays, list }: RowCardProps) {
  const { firstDay, statusLabels, onStayClick, onDayClick } = list
  // Filtering keeps the earliest first. When nothing is left, the card shows a single free line,
  // which reports the first shown day, since no particular day can be picked here.
  const own = stays.filter(({ rowId }) => rowId === row.id)
  return (
    <Card data-testid={`kennel-list-${row.id}`}>
      <Typography variant="subtitle1" component="h2" sx={{ px: 2, pt: 1.5, fontWeight: 600 }}>
        {[row.code, row.typeName].filter(Boolean).join(' · ')}
      </Typography>
      <List disablePadding>
        {own.map(({ id, label, from, to, status }) => {
          // Only the icon is used; the colours that come with it are for the blocks on the board.
          // The line gives a stay's full dates, also where it reaches beyond the shown days,
          // unlike a block, which is cut off there.
          const { icon: StatusIcon } = petStayStatusStyle(status)
          return (
            <li key={id}>
              <ListItemButton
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
            </li>
          )
        })}
        {own.length === 0 && (
          <li>
            <ListItemButton onClick={() => onDayClick(row.id, firstDay)}>
              <ListItemIcon>
                <CheckBoxOutlineBlank color="primary" />
              </ListItemIcon>
              <ListItemText>Kosong</ListItemText>
              <Add color="action" />
            </ListItemButton>
          </li>
        )}
      </List>
    </Card>
  )
}
