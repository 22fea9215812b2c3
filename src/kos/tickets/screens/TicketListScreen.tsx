/*
 * Lists tickets under one of four filters, with a button that asks for older ones. The address
 * holds the filter and the number wanted, useListChoice turns them into checked values, and both
 * go into the search. A press on a filter or on the button changes the address, which renders the
 * screen again with a new search. Tickets draws the rows, or a text in their place when there are
 * none.
 */
import { Button, Stack } from '@mui/material'
import { useSearchParams } from 'react-router'
import { AddButton } from '../../../ui/AddButton'
import { FilterBar } from '../../../ui/FilterBar'
import { Loaded } from '../../../ui/Loaded'
import { Page } from '../../../ui/Page'
import { useSearch } from '../../../ui/search'
import { VirtualList } from '../../../ui/VirtualList'
import type { TicketFilter, TicketList } from '../ticket-list'
import { NoTickets } from './NoTickets'
import { TicketCard } from './TicketCard'

/**
 * This is both the row of choices in the bar and the list of values that the address may ask for.
 */
const filters: { value: TicketFilter; label: string }[] = [
  { value: 'OPEN', label: 'Terbuka' },
  { value: 'LATE', label: 'Lewat target' },
  { value: 'MINE', label: 'Tugas saya' },
  { value: 'DONE', label: 'Selesai' },
]

/**
 * The number asked for at first, and also the step by which it grows.
 */
const DONE_AT_ONCE = 100

/** In the address, so that who comes back from a ticket finds the same list. */
function useListChoice() {
  const [params, setParams] = useSearchParams()
  const asked = params.get('pilih')
  // A missing or unknown value in the address falls back to OPEN.
  const filter = filters.find(({ value }) => value === asked)?.value ?? 'OPEN'
  // Number gives 0 for a missing parameter and NaN for words; both are falsy, so 100 takes their
  // place.
  const most = Number(params.get('banyak')) || DONE_AT_ONCE
  // The whole query is replaced, so what is not in next is dropped. With replace no entry is added
  // to the history: one step back leaves the list however often the filter was changed.
  const show = (next: Record<string, string>) =>
    setParams(next, { replace: true, preventScrollReset: true })
  return {
    filter,
    most,
    // Leaving out banyak starts the new filter at 100 again.
    choose: (pilih: TicketFilter) => show({ pilih }),
    // The filter is repeated because it would otherwise be lost. From 100 the address goes to
    // banyak=200, then to 300.
    showMore: () => show({ pilih: filter, banyak: String(most + DONE_AT_ONCE) }),
  }
}

export function Component() {
  const { filter, most, choose, showMore } = useListChoice()
  const tickets = useSearch((core) => core.tickets.list, filter, most)
  return (
    <Page
      title="Gangguan"
      width={720}
      floating={
        tickets.data?.canReport && (
          <AddButton label="Lapor gangguan" to="/gangguan/lapor" testId="ticket-new" />
        )
      }
    >
      <FilterBar options={filters} value={filter} onChange={choose} testId="ticket-filter" />
      <Loaded from={tickets}>
        {(list) => <Tickets list={list} filter={filter} onMore={showMore} />}
      </Loaded>
    </Page>
  )
}

interface TicketsProps {
  list: TicketList
  filter: TicketFilter
  onMore: () => void
}

function Tickets({ list: { rows, hasMore }, filter, onMore }: TicketsProps) {
  // The open list has its own words for being empty; the other three filters share one title.
  if (rows.length === 0) {
    return (
      <NoTickets
        title={filter === 'OPEN' ? 'Tidak ada gangguan terbuka' : 'Tidak ada laporan'}
        text="Laporan dari tautan penghuni dan dari petugas muncul di sini."
      />
    )
  }
  return (
    <Stack spacing={1} sx={{ pt: 1 }}>
      <VirtualList
        id={`tickets-${filter}`}
        items={rows}
        keyOf={({ id }) => id}
        height={() => 74}
        gap={8}
      >
        {(ticket) => <TicketCard ticket={ticket} />}
      </VirtualList>
      {hasMore && (
        <Button onClick={onMore} data-testid="ticket-more">
          Lihat yang lebih lama
        </Button>
      )}
    </Stack>
  )
}
