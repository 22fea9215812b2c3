/*
 * Lists the sales of a period, narrowed by a search, and opens one of them: beside the list on a
 * wide screen, on its own page otherwise. The period, the search and the chosen sale are kept in
 * the address by useHistoryFilter. From there period and search go into the query, its result goes
 * to Sales for the summary and the rows, and a click on a row comes back up through onOpen.
 */
import AssignmentReturnOutlined from '@mui/icons-material/AssignmentReturnOutlined'
import Block from '@mui/icons-material/Block'
import ReceiptLongOutlined from '@mui/icons-material/ReceiptLongOutlined'
import { Box, Card, ListItemIcon, Stack } from '@mui/material'
import { useState } from 'react'
import { useNavigate, useSearchParams } from 'react-router'
import { FilterBar } from '../../../ui/FilterBar'
import { ListRow } from '../../../ui/ListRow'
import { EmptyMessage, Loaded } from '../../../ui/Loaded'
import { MasterDetailLayout, useIsWide } from '../../../ui/layout'
import { Page } from '../../../ui/Page'
import { KeyValueRow } from '../../../ui/rows'
import { SearchField, useSearch } from '../../../ui/search'
import { VirtualList } from '../../../ui/VirtualList'
import { type HistoryPeriod, historyPeriods } from '../history-period'
import { type ListedSale, saleEntry } from '../sale-entry'
import type { SalesHistory } from '../sales-history'
import { SaleDetailPanel } from './SaleDetailPanel'

/** In the address, so that who comes back from a sale finds the same list. */
function useHistoryFilter() {
  const [params, setParams] = useSearchParams()
  // The address gives the first value; from then on find sets both the field and the address with
  // what is typed.
  const [search, setSearch] = useState(params.get('cari') ?? '')
  // Sets one name and keeps the others, so a new period leaves the search as it was. The entry in
  // the browser's history is replaced: after typing ten letters, one step back still leaves the
  // page.
  const change = (name: string, value: string) =>
    setParams(
      (old) => {
        // An empty value takes the name out, so a cleared search leaves no empty "cari" in the
        // address.
        if (value) old.set(name, value)
        else old.delete(name)
        return old
      },
      { replace: true, preventScrollReset: true },
    )
  // Another search or period gives another list, which is read from its top. Choosing a sale uses
  // change alone, because the list has to stay where it was clicked.
  const show = (name: string, value: string) => {
    change(name, value)
    scrollTo(0, 0)
  }
  // Anything can stand in the address, so the value is looked up among the known periods. An
  // unknown one, such as "periode=abc", gives the list of today.
  const asked = params.get('periode')
  return {
    search,
    period: historyPeriods.find(({ value }) => value === asked)?.value ?? 'today',
    chosenId: params.get('pilih') ?? undefined,
    find(typed: string) {
      setSearch(typed)
      show('cari', typed)
    },
    choosePeriod: (period: HistoryPeriod) => show('periode', period),
    chooseSale: (id: string) => change('pilih', id),
  }
}

export function Component() {
  const filter = useHistoryFilter()
  const { period, search } = filter
  // Trimmed for the query but not in the field, where a space just typed must stay for a second
  // word to follow. "rina " and "rina" ask for the same list.
  const history = useSearch((core) => core.sales.history, { period, search: search.trim() })
  const isWide = useIsWide()
  const navigate = useNavigate()
  // A narrow screen has no panel beside the list, so no row is marked there, even when the address
  // still names a sale from a wider one.
  const chosenId = isWide ? filter.chosenId : undefined
  // Made once and put into either layout below, so that both have the same search, periods and
  // rows.
  const list = (
    <Stack spacing={1.5}>
      <SearchField
        label="Cari no. struk atau pelanggan"
        value={search}
        onChange={filter.find}
        testId="sales-search"
      />
      <Box>
        <FilterBar
          options={historyPeriods}
          value={period}
          onChange={filter.choosePeriod}
          testId="sales-period"
        />
      </Box>
      <Loaded from={history}>
        {(found) => (
          <Sales
            history={found}
            // Each list has its own place to come back to.
            listId={`sales-${period}-${search.trim()}`}
            chosenId={chosenId}
            onOpen={(id) => (isWide ? filter.chooseSale(id) : navigate(`/transaksi/${id}`))}
          />
        )}
      </Loaded>
    </Stack>
  )
  // The panel has the sale's id as its key: another choice mounts a new panel, so a void dialog
  // left open for one sale can't go on with the next.
  return (
    <Page title="Transaksi & retur" width={isWide ? 1280 : 720}>
      {isWide ? (
        <MasterDetailLayout
          list={<Box sx={{ pr: 3 }}>{list}</Box>}
          detail={
            chosenId && (
              <Box sx={besideLongList}>
                <SaleDetailPanel key={chosenId} id={chosenId} />
              </Box>
            )
          }
          placeholder="Pilih transaksi untuk melihat struk"
        />
      ) : (
        list
      )}
    </Page>
  )
}

/** The receipt stays in sight, however far down the list the sale was. */
const besideLongList = {
  position: 'sticky',
  top: 64,
  alignSelf: 'start',
  display: 'flex',
  flexDirection: 'column',
  height: 'calc(100dvh - 88px)',
  overflowY: 'auto',
  px: 2,
  pb: 3,
} as const

interface SalesProps {
  history: SalesHistory
  /**
   * Both key and id of the list. Another period or search changes it, and React then mounts a new
   * list instead of reusing the old one.
   */
  listId: string
  chosenId: string | undefined
  onOpen: (id: string) => void
}

/**
 * The summary is shown even when no sale was found. The list is told that a row is 76 high,
 * whatever the sale, so a change to the layout of SaleRow has to keep to that number or change it
 * too.
 */
const Sales = ({ history, listId, chosenId, onOpen }: SalesProps) => (
  <>
    <Card sx={{ px: 2, py: 1 }} data-testid="sales-summary">
      <KeyValueRow label={history.countText} value={history.totalText} strong />
      {history.returnedText && (
        <KeyValueRow label="Diretur" value={history.returnedText} color="error" />
      )}
    </Card>
    {history.sales.length === 0 ? (
      <EmptyMessage>Belum ada transaksi pada periode ini.</EmptyMessage>
    ) : (
      <Card>
        <VirtualList
          key={listId}
          id={listId}
          items={history.sales}
          keyOf={({ id }) => id}
          height={() => 76}
        >
          {(sale) => (
            <SaleRow sale={sale} isChosen={sale.id === chosenId} onOpen={() => onOpen(sale.id)} />
          )}
        </VirtualList>
      </Card>
    )}
  </>
)

/**
 * Digits of equal width keep the amounts in line from row to row. The automatic margin holds an
 * amount at the right, also when it wraps below a long number.
 */
const amount = { ml: 'auto', fontWeight: 600, fontVariantNumeric: 'tabular-nums' }
const struckThrough = { textDecoration: 'line-through' }

interface SaleRowProps {
  sale: ListedSale
  isChosen: boolean
  onOpen: () => void
}

function SaleRow({ sale, isChosen, onOpen }: SaleRowProps) {
  const { isVoided, isReturned, details, totalText } = saleEntry(sale)
  // Voided comes before returned, so a sale marked as both gets the icon of a cancelled one.
  const Icon = isVoided ? Block : isReturned ? AssignmentReturnOutlined : ReceiptLongOutlined
  return (
    <ListRow
      inItem
      leading={
        <ListItemIcon>
          <Icon color={isVoided ? 'error' : 'inherit'} />
        </ListItemIcon>
      }
      title={
        <Box component="span" sx={{ display: 'flex', flexWrap: 'wrap', columnGap: 1 }}>
          <Box component="span" sx={{ flex: '1 1 auto' }}>
            {sale.number}
          </Box>
          <Box component="span" sx={{ ...amount, ...(isVoided && struckThrough) }}>
            {totalText}
          </Box>
        </Box>
      }
      details={details}
      selected={isChosen}
      onClick={onOpen}
      trailing={null}
      testId={`sale-${sale.number}`}
    />
  )
}
