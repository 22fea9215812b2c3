/*
 * Lists prospects by status, with counts by source below them and a sheet for the one that was
 * tapped. The chosen filter lives in the address, and Component passes it to the search, whose
 * answer Prospects draws. Prospects itself remembers only which row is open, and hands the sheet
 * that row and the user's rights.
 */
import { Card, List } from '@mui/material'
import { useState } from 'react'
import { useSearchParams } from 'react-router'
import { AddButton } from '../../../ui/AddButton'
import { FilterBar } from '../../../ui/FilterBar'
import { ListRow } from '../../../ui/ListRow'
import { EmptyMessage, Loaded } from '../../../ui/Loaded'
import { Page } from '../../../ui/Page'
import { ListSectionHeading } from '../../../ui/rows'
import { VirtualList } from '../../../ui/VirtualList'
import { useSearch } from '../../tenancies/screens/tenant-search'
import type { ProspectList } from '../prospect-list'
import { prospectStatusLabels } from '../prospect-statuses'
import { ProspectSheet } from './ProspectSheet'

/**
 * Stands for the filter without a status. It is a value for the filter bar, and choose takes the
 * status out of the address for it, so it must differ from the status codes.
 */
const RUNNING = 'open'

/**
 * The other choices follow prospectStatusLabels in its own order, so that a new status there gets
 * its filter without a change here.
 */
const filters = [
  { value: RUNNING, label: 'Masih berjalan' },
  ...Object.entries(prospectStatusLabels).map(([value, label]) => ({ value, label })),
]

export function Component() {
  // In the address, so that who comes back from a form finds the same list.
  const [params, setParams] = useSearchParams()
  // Without the parameter this is undefined, not null, and the bar below then marks RUNNING.
  const status = params.get('status') ?? undefined
  const prospects = useSearch((core) => core.prospects.list, status)
  // Replacing the entry means that the back button leaves the list instead of walking through each
  // filter tried. The scroll position is kept as well.
  const choose = (value: string) =>
    setParams(value === RUNNING ? {} : { status: value }, {
      replace: true,
      preventScrollReset: true,
    })
  return (
    <Page
      title="Calon penghuni"
      width={720}
      floating={
        prospects.data?.canChange && (
          <AddButton label="Calon" to="/calon/baru" testId="prospect-add" />
        )
      }
    >
      <FilterBar
        options={filters}
        value={status ?? RUNNING}
        onChange={choose}
        testId="prospect-filter"
      />
      <Loaded from={prospects}>{(list) => <Prospects {...list} />}</Loaded>
    </Page>
  )
}

/**
 * What is left after rows and sources goes on to ProspectSheet as it is, so that a new right in
 * ProspectList reaches the sheet by name.
 */
function Prospects({ rows, sources, ...rights }: ProspectList) {
  const [openId, setOpenId] = useState<string>()
  // Looked up at each render from the id, instead of keeping the row. After a reload the sheet
  // shows the new data, and it goes away when the prospect is no longer in the filtered rows.
  const open = rows.find(({ id }) => id === openId)
  return (
    <>
      {rows.length === 0 ? (
        <EmptyMessage>Belum ada calon penghuni di sini.</EmptyMessage>
      ) : (
        <Card sx={{ mt: 1 }}>
          <VirtualList id="prospect-list" items={rows} keyOf={({ id }) => id} height={() => 72}>
            {({ id, name, details }) => (
              <ListRow
                inItem
                title={name}
                details={details}
                onClick={() => setOpenId(id)}
                testId={`prospect-${name}`}
              />
            )}
          </VirtualList>
        </Card>
      )}
      {sources.length > 0 && (
        <>
          <ListSectionHeading>Calon per sumber</ListSectionHeading>
          <List data-testid="prospect-sources">
            {sources.map(({ key, label, details }) => (
              <ListRow key={key} title={label} details={details} />
            ))}
          </List>
        </>
      )}
      {open && <ProspectSheet prospect={open} {...rights} onClose={() => setOpenId(undefined)} />}
    </>
  )
}
