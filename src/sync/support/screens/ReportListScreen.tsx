/*
 * Draws the support reports known to the core as a list, from which the user can open one, start a
 * new one or reload. The rows come in through `useCore`, while the refresh hook hands back just a
 * function and a busy flag, so reloading and drawing stay independent of each other. One refresh
 * starts when the screen mounts, and the button in the header runs the same function again.
 */
import ConfirmationNumberOutlined from '@mui/icons-material/ConfirmationNumberOutlined'
import Refresh from '@mui/icons-material/Refresh'
import ScheduleOutlined from '@mui/icons-material/ScheduleOutlined'
import SupportAgentOutlined from '@mui/icons-material/SupportAgentOutlined'
import { Card, Chip, IconButton, List, Stack } from '@mui/material'
import { useCallback, useEffect, useState } from 'react'
import { useNavigate } from 'react-router'
import { AddButton } from '../../../ui/AddButton'
import { useCore, useCoreClient } from '../../../ui/core'
import { ListRow } from '../../../ui/ListRow'
import { EmptyMessage, Loaded } from '../../../ui/Loaded'
import { Page } from '../../../ui/Page'
import { SupportHours } from './SupportHours'
import { type ReportStart, supportPaths } from './support-paths'

export function Component() {
  const reports = useCore((core) => core.support.reportList)
  const { refresh, isRefreshing } = useRefresh()
  const navigate = useNavigate()
  // The start state travels with the navigation, not in the URL. `satisfies` checks the literal
  // here, as the router itself accepts state of any shape.
  const report = () =>
    navigate(supportPaths.newReport, { state: { source: 'support_list' } satisfies ReportStart })
  return (
    <Page
      title="Laporan saya"
      actions={
        <IconButton
          aria-label="Muat ulang"
          title="Muat ulang"
          onClick={refresh}
          disabled={isRefreshing}
        >
          <Refresh />
        </IconButton>
      }
      floating={
        <AddButton
          label="Lapor kendala"
          icon={SupportAgentOutlined}
          to={report}
          testId="support-new"
        />
      }
    >
      <Stack spacing={2}>
        <SupportHours />
        <Loaded from={reports}>
          {(rows) =>
            rows.length === 0 ? (
              <div data-testid="support-empty">
                <EmptyMessage icon={ConfirmationNumberOutlined}>Belum ada laporan.</EmptyMessage>
              </div>
            ) : (
              <Card>
                <List disablePadding>
                  {rows.map(({ key, title, details, isWaiting, isUnread }) => (
                    <ListRow
                      key={key}
                      icon={isWaiting ? ScheduleOutlined : ConfirmationNumberOutlined}
                      title={title}
                      details={details}
                      to={supportPaths.report(key)}
                      {...(isUnread && { trailing: <NewReply reportKey={key} /> })}
                      testId={`support-row-${key}`}
                    />
                  ))}
                </List>
              </Card>
            )
          }
        </Loaded>
      </Stack>
    </Page>
  )
}

/**
 * Goes into a row through a conditional spread: for a report that is not unread, `false` is
 * spread, which adds no `trailing` prop at all.
 */
const NewReply = ({ reportKey }: { reportKey: string }) => (
  <Chip
    size="small"
    color="error"
    label="Baru"
    data-testid={`support-unread-${reportKey}`}
    sx={{ ml: 1 }}
  />
)

/** Once by itself, when the list opens. It tells of no failure: what waits stays in the list. */
function useRefresh() {
  const core = useCoreClient()
  const [isRefreshing, setRefreshing] = useState(false)
  // Keeps its identity while the core stays the same. Without that, each `setRefreshing` would
  // render again, produce a new function, rerun the effect below and start another refresh without
  // end.
  const refresh = useCallback(async () => {
    setRefreshing(true)
    // `finally` clears the flag after success and failure alike, so a failed refresh does not
    // leave the button disabled.
    await core.support.refresh().finally(() => setRefreshing(false))
  }, [core])
  useEffect(() => {
    refresh()
  }, [refresh])
  return { refresh, isRefreshing }
}
