/*
 * Lists the tenants' requests that wait for somebody, each as a card with a button to mark it as
 * handled. The inbox query feeds a virtual list, and every card runs its own action, so a busy
 * card doesn't block the buttons of the others. The export is called Component because the lazy
 * routes of react-router look for that name in the module.
 */
import InboxOutlined from '@mui/icons-material/InboxOutlined'
import { Button, Card, Typography } from '@mui/material'
import { Link } from 'react-router'
import { ActionRow } from '../../../ui/ActionRow'
import { useAction, useCore } from '../../../ui/core'
import { EmptyMessage, Loaded } from '../../../ui/Loaded'
import { Page } from '../../../ui/Page'
import { unbroken } from '../../../ui/unbroken'
import { VirtualList } from '../../../ui/VirtualList'
import type { LinkInboxItem } from '../inbox-page'

/** What tenants asked for on their own page and somebody has to see to. */
export function Component() {
  const inbox = useCore((core) => core.links.inbox)
  // Loaded hands over the items once the query has them, so the empty message stands for an inbox
  // that was read and has nothing in it, not for one that is still loading.
  return (
    <Page title="Permintaan penghuni" width={720}>
      <Loaded from={inbox}>
        {(items) =>
          items.length === 0 ? (
            <EmptyMessage icon={InboxOutlined}>
              <Typography component="span" sx={{ display: 'block', fontWeight: 700 }}>
                Belum ada permintaan
              </Typography>
              Permintaan dari tautan penghuni muncul di sini.
            </EmptyMessage>
          ) : (
            <VirtualList
              id="link-inbox"
              items={items}
              keyOf={({ id }) => id}
              height={() => 150}
              gap={12}
            >
              {(item) => <Request {...item} />}
            </VirtualList>
          )
        }
      </Loaded>
    </Page>
  )
}

/**
 * Note, reason and hint each take up room only when they have text, and a request without a lease
 * id has no button to open the contract.
 */
function Request({ id, leaseId, summary, from, note, reason, hint }: LinkInboxItem) {
  // The id is bound here, which is why run is called without arguments below.
  const markDone = useAction((core) => () => core.links.markDone(id), 'Ditandai sudah ditangani')
  return (
    <Card sx={{ p: 2, pb: 0, overflowWrap: 'anywhere' }} data-testid={`link-request-${id}`}>
      <Typography sx={{ fontWeight: 700 }}>{unbroken(summary)}</Typography>
      <Typography variant="body2" color="textSecondary">
        {unbroken(from)}
      </Typography>
      {note && <Typography sx={{ mt: 1 }}>"{note}"</Typography>}
      {reason && <Typography sx={{ mt: 1 }}>Alasan: {reason}</Typography>}
      {hint && (
        <Typography variant="body2" sx={{ mt: 1 }}>
          {hint}
        </Typography>
      )}
      <ActionRow>
        {leaseId && (
          <Button component={Link} to={`/kontrak/${leaseId}`}>
            Buka kontrak
          </Button>
        )}
        <Button disabled={markDone.busy} onClick={() => markDone.run()}>
          Sudah ditangani
        </Button>
      </ActionRow>
    </Card>
  )
}
