/*
 * Shows the movements of one day, with a bar to choose how many days back to look. The chosen
 * number goes into the query, and what comes back supplies the days on offer, the rows and whether
 * this person may correct them. That last flag decides both on the button for late entries and on
 * the menu beside each row.
 */
import HistoryOutlined from '@mui/icons-material/HistoryOutlined'
import MenuBookOutlined from '@mui/icons-material/MenuBookOutlined'
import { Box, ListItemIcon } from '@mui/material'
import { keepPreviousData, useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { gateTexts } from '../../../catalog/gate-texts'
import { AddButton } from '../../../ui/AddButton'
import { coreQuery, useCoreClient } from '../../../ui/core'
import { FilterBar } from '../../../ui/FilterBar'
import { ListRow } from '../../../ui/ListRow'
import { EmptyMessage, Loaded } from '../../../ui/Loaded'
import { Page } from '../../../ui/Page'
import { VirtualList } from '../../../ui/VirtualList'
import { directionLooks } from '../../gate/screens/directions'
import type { gateDayLogView } from '../day-log'
import { MovementMenu } from './MovementMenu'

type DayLog = ReturnType<typeof gateDayLogView>

export function Component() {
  // Zero is today; the same number is the argument of the query and the value of the bar.
  const [daysBack, setDaysBack] = useState(0)
  const call = useCoreClient().gateLog.day
  // The day before stays until the next one is there.
  const log = useQuery({ ...coreQuery(call, daysBack), placeholderData: keepPreviousData })
  // daysBack changes at once, while the rows may still be those of the day before; until the new
  // ones arrive they are dimmed and marked as busy. The key starts a new list for each choice, so
  // no state inside it carries over.
  return (
    <Page
      title="Riwayat Buku Keluar Masuk"
      width={720}
      floating={
        log.data?.canCorrect && (
          <AddButton
            label={gateTexts.late}
            icon={HistoryOutlined}
            to="/pos-jaga/terlewat"
            testId="gate-log-late"
          />
        )
      }
    >
      <Loaded from={log}>
        {(day) => (
          <>
            <FilterBar
              options={day.days}
              value={daysBack}
              onChange={setDaysBack}
              testId="gate-log-day"
            />
            <Box
              aria-busy={log.isPlaceholderData}
              sx={{ opacity: log.isPlaceholderData ? 0.5 : 1 }}
            >
              <Movements key={daysBack} {...day} />
            </Box>
          </>
        )}
      </Loaded>
    </Page>
  )
}

/**
 * The list is told a fixed height of 80 for each row. A cancelled record has no menu, since there
 * is nothing left on it to correct.
 */
const Movements = ({ rows, canCorrect }: DayLog) =>
  rows.length === 0 ? (
    <EmptyMessage icon={MenuBookOutlined}>Belum ada catatan di hari ini.</EmptyMessage>
  ) : (
    <Box sx={{ mx: -2 }}>
      <VirtualList id="gate-log" items={rows} keyOf={({ id }) => id} height={() => 80}>
        {(row) => (
          <Box
            sx={{ display: 'flex', alignItems: 'center', pr: 1, '.MuiListItem-root': { pr: 0 } }}
          >
            <Movement row={row} />
            {canCorrect && !row.cancelled && <MovementMenu row={row} />}
          </Box>
        )}
      </VirtualList>
    </Box>
  )

function Movement({ row }: { row: DayLog['rows'][number] }) {
  // The icon follows the direction as it stands after corrections. A cancelled movement loses the
  // colour and has its title struck through, but stays readable.
  const { icon: Icon, color } = directionLooks[row.direction]
  return (
    <ListRow
      inItem
      leading={
        <ListItemIcon>
          <Icon sx={row.cancelled ? {} : { color }} />
        </ListItemIcon>
      }
      title={row.cancelled ? <s>{row.title}</s> : row.title}
      details={row.details}
      testId={`gate-log-${row.id}`}
    />
  )
}
