/*
 * Shows a single report: its status, its messages, the parts that were refused, and the form or
 * buttons that fit its state. The key in the path selects the report from the core, and two hooks
 * work beside the drawing: one fetches a reply announced in the URL, the other marks the messages
 * as seen. A report that is not found shows as loading while that fetch runs, and as missing with
 * a retry button once it has ended.
 */
import ChatOutlined from '@mui/icons-material/ChatOutlined'
import { Box, Button, Stack, Typography } from '@mui/material'
import { useCallback, useEffect, useState } from 'react'
import { useLocation, useParams, useSearchParams } from 'react-router'
import { useCore, useCoreClient } from '../../../ui/core'
import { EmptyMessage, Loaded, LoadingMessage } from '../../../ui/Loaded'
import { Page } from '../../../ui/Page'
import { StatusChip } from '../../../ui/StatusChip'
import { openWhatsAppChat } from '../../../ui/whatsapp-chat'
import { supportWhatsApp } from '../../../values/identity'
import type { ReportPage } from '../report-views'
import { MessageBubble } from './MessageBubble'
import { RefusedParts } from './RefusedParts'
import { ReplyForm, ReportClosed } from './report-answers'

/** One report and what the team says about it. */
export function Component() {
  const { key = '' } = useParams()
  const report = useCore((core) => core.support.reportPage, key)
  const { isFetching, fetch } = useFetching(key)
  // The count is undefined until the report is there, and the hook then does nothing.
  useSeen(key, report.data?.messages.length)
  return (
    <Page title={report.data?.title ?? 'Lapor kendala'}>
      <Loaded from={report}>
        {(found) => {
          // `Loaded` has finished here, so an empty result means that the report is not stored,
          // not that it is still being read.
          if (found) return <Report reportKey={key} report={found} />
          return isFetching ? <LoadingMessage /> : <NotFound onRetry={fetch} />
        }}
      </Loaded>
    </Page>
  )
}

/** A reply that was tapped in a notification may still have to come. */
function useFetching(key: string) {
  const core = useCoreClient()
  // Just the presence of the parameter counts, not its value; `supportPaths.reply` builds such a
  // link with `?baru=1`.
  const isNew = useSearchParams()[0].has('baru')
  // The router gives each navigation a new location key. A second notification for the report
  // already open leads to the same URL, and this key alone makes the effect below fetch again.
  const { key: visit } = useLocation()
  // Starts as true for a link from a notification, as effects run after the first render; with
  // false, the "missing" message could flash up before the fetch begins.
  const [isFetching, setFetching] = useState(isNew)
  const fetch = useCallback(async () => {
    setFetching(true)
    await core.support.fetchReply(key).finally(() => setFetching(false))
  }, [core, key])
  // biome-ignore lint/correctness/useExhaustiveDependencies: each visit counts anew
  useEffect(() => {
    if (isNew) fetch()
  }, [isNew, fetch, visit])
  return { isFetching, fetch }
}

/** Who has a report open sees its replies, also those that come meanwhile. */
function useSeen(key: string, messages: number | undefined) {
  const core = useCoreClient()
  useEffect(() => {
    // Skips both undefined and 0. As the count is a dependency, going from 2 to 3 messages while
    // the screen is open marks the report again.
    if (messages) core.support.markSeen(key)
  }, [core, key, messages])
}

const NotFound = ({ onRetry }: { onRetry: () => void }) => (
  <Box sx={{ textAlign: 'center' }} data-testid="support-missing">
    <EmptyMessage>Laporan ini belum ada di HP ini. Periksa internet, lalu muat ulang.</EmptyMessage>
    <Button onClick={onRetry}>Muat ulang</Button>
  </Box>
)

/**
 * Keyed by the status code, not by the label that is displayed. A code without an entry gets the
 * primary colour in `Report`, so a new status still renders.
 */
const statusColors: Record<string, string> = {
  PENDING: 'var(--mui-palette-text-secondary)',
  IN_PROGRESS: 'var(--mui-palette-info-main)',
  NEED_INFO: 'var(--mui-palette-warning-main)',
  DONE: '#388E3C',
}

function Report({ reportKey, report }: { reportKey: string; report: ReportPage }) {
  const { category, status, refused, messages, canReply, isDone } = report
  const color = statusColors[status.code] ?? 'var(--mui-palette-primary-main)'
  return (
    <Stack spacing={2}>
      <Box sx={{ display: 'flex', flexWrap: 'wrap', alignItems: 'center', gap: 1 }}>
        <Typography sx={{ flex: 1 }}>{category}</Typography>
        <span data-testid="support-status">
          <StatusChip label={status.label} color={color} />
        </span>
      </Box>
      <Stack spacing={1.5}>
        {messages.map((message, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: they are only ever added
          <MessageBubble key={index} {...message} />
        ))}
      </Stack>
      <RefusedParts parts={refused} />
      {canReply && <ReplyForm reportKey={reportKey} />}
      {isDone && <ReportClosed reportKey={reportKey} canReopen={report.canReopen} />}
      <Button
        startIcon={<ChatOutlined />}
        onClick={() => openWhatsAppChat(supportWhatsApp, report.chatText)}
        data-testid="support-wa"
      >
        Chat WhatsApp tim Dravio
      </Button>
    </Stack>
  )
}
