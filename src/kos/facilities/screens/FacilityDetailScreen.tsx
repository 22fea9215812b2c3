/*
 * Shows one facility, picked by the id in the route: its status first, then events, settings,
 * scheduled checks and history. `Component` loads the page and hands it to `Facility`, which
 * passes the same id and page on to its sections. The permission flags in the page decide which
 * sections appear, so the sections don't ask for permissions themselves. What is typed or opened
 * lives in the sections, while the data comes down from the single load here.
 */
import { Button, Card, List } from '@mui/material'
import { useState } from 'react'
import { useParams } from 'react-router'
import { ActionRow } from '../../../ui/ActionRow'
import { useAction, useCore } from '../../../ui/core'
import { ListRow } from '../../../ui/ListRow'
import { EmptyMessage, Loaded } from '../../../ui/Loaded'
import { Page } from '../../../ui/Page'
import { PaddedSectionTitle } from '../../../ui/rows'
import type { FacilityPage } from '../facility-page'
import { BuyStockDialog } from './BuyStockDialog'
import { FacilityIcon } from './FacilityIcon'
import { FacilitySettings } from './FacilitySettings'
import { FacilityTasks } from './FacilityTasks'

export function Component() {
  // The default gives the calls below a string even when the route carries no id.
  const { id = '' } = useParams()
  // The name is read from `data` directly for the title, outside `Loaded`, so until it arrives the
  // title falls back to "Fasilitas".
  const facility = useCore((core) => core.facilities.page, id)
  return (
    <Page title={facility.data?.name ?? 'Fasilitas'} width={720}>
      <Loaded from={facility}>{(page) => <Facility id={id} page={page} />}</Loaded>
    </Page>
  )
}

/**
 * `canOperate` opens the event buttons and `canManage` the settings, independently of each other.
 * Tasks get no condition here, because `FacilityTasks` reads both flags itself; history is shown
 * to whoever can open the page.
 */
function Facility({ id, page }: { id: string; page: FacilityPage }) {
  const { kind, statusText, details, needsCare, canOperate, canManage, history } = page
  return (
    <>
      <Card>
        <ListRow
          inItem
          leading={<FacilityIcon kind={kind} needsCare={needsCare} />}
          title={statusText}
          details={details}
          testId="facility-status"
        />
      </Card>
      {canOperate && <Events id={id} page={page} />}
      {canManage && <FacilitySettings id={id} page={page} />}
      <FacilityTasks id={id} page={page} />
      <PaddedSectionTitle>Riwayat</PaddedSectionTitle>
      {history.length === 0 ? (
        <EmptyMessage>Belum ada cek atau kejadian.</EmptyMessage>
      ) : (
        <Card>
          <List disablePadding data-testid="facility-history">
            {history.map((entry) => (
              <ListRow key={entry.key} title={entry.title} details={entry.details} />
            ))}
          </List>
        </Card>
      )}
    </>
  )
}

function Events({ id, page: { kind, events, canSpend } }: { id: string; page: FacilityPage }) {
  const [isBuying, setBuying] = useState(false)
  // The second function picks the text for the alerts that come back: `BUY_SPARE` leads to the
  // hint to buy a spare, anything else to an empty text.
  const record = useAction(
    (core) => core.facilities.record,
    (alerts) =>
      alerts.includes('BUY_SPARE') ? 'Cadangan habis. Beli cadangan supaya tidak kehabisan.' : '',
  )
  // `BUY` records nothing by itself: it opens the dialog, which gets the kind and whether money
  // may be spent. Every other event is recorded on the tap. All the buttons share one `record`, so
  // while one event is being saved none of them can be pressed.
  return (
    <ActionRow>
      {events.map(({ event, label }) => (
        <Button
          key={event}
          variant="outlined"
          disabled={record.busy}
          onClick={() => (event === 'BUY' ? setBuying(true) : record.run(id, { event }))}
          data-testid={`fevent-${event.toLowerCase()}`}
        >
          {label}
        </Button>
      ))}
      {isBuying && (
        <BuyStockDialog
          facilityId={id}
          kind={kind}
          canSpend={canSpend}
          onClose={() => setBuying(false)}
        />
      )}
    </ActionRow>
  )
}
