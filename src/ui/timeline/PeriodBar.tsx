/*
 * Shows the period between two arrow buttons. It holds no state: the arrows only call back, and
 * the label changes when the caller passes another first day.
 */
import ChevronLeft from '@mui/icons-material/ChevronLeft'
import ChevronRight from '@mui/icons-material/ChevronRight'
import { Box, IconButton, Typography } from '@mui/material'
import { addDays, type Day } from '../../values/days'
import { dateRangeLabel } from './day-ranges'

interface PeriodBarProps {
  firstDay: Day
  /**
   * Counts the first day too, so the last one lies `days - 1` later: 3 days from 1 March end on 3
   * March.
   */
  days: number
  onPrevious: () => void
  onNext: () => void
}

/** Turns the pages of a board or list of days. */
export const PeriodBar = ({ firstDay, days, onPrevious, onNext }: PeriodBarProps) => (
  <Box sx={{ display: 'flex', alignItems: 'center' }}>
    <IconButton aria-label="Sebelumnya" onClick={onPrevious} data-testid="kennel-prev">
      <ChevronLeft />
    </IconButton>
    <Typography noWrap sx={{ flex: 1, textAlign: 'center', fontWeight: 600 }}>
      {dateRangeLabel(firstDay, addDays(firstDay, days - 1))}
    </Typography>
    <IconButton aria-label="Berikutnya" onClick={onNext} data-testid="kennel-next">
      <ChevronRight />
    </IconButton>
  </Box>
)
