/*
 * Shows the bills of one month with their totals, what is left to do and a status filter. The
 * address holds the chosen month and status: the month goes from there into the core, and the
 * loaded list comes back as plain data for the cards and buttons. Choosing a month or status only
 * rewrites the query, and the next render follows from it. Issuing goes through a question and the
 * core, and the ids that come back are handed to the sending page in the navigation state.
 */
import Add from '@mui/icons-material/Add'
import ChatOutlined from '@mui/icons-material/ChatOutlined'
import SendOutlined from '@mui/icons-material/SendOutlined'
import { Box, Button, Card, Stack, Typography } from '@mui/material'
import { Link, useNavigate, useSearchParams } from 'react-router'
import { askConfirmation } from '../../../ui/confirm'
import { useAction, useCore } from '../../../ui/core'
import { FilterBar } from '../../../ui/FilterBar'
import { EmptyMessage, Loaded } from '../../../ui/Loaded'
import { KeyValueRow } from '../../../ui/rows'
import { SelectField } from '../../../ui/SelectField'
import { VirtualList } from '../../../ui/VirtualList'
import type { BillList } from '../bill-list'
import { BillCardButton, billCardHeight } from './BillCardButton'

/**
 * Stands for no filter. It is not written to the address by choose: the status key is left out
 * instead, and a missing key reads as this value again.
 */
const ALL = 'ALL'

/** In the address, so that who comes back from a bill finds the same list. */
export const useChosenMonth = () => useSearchParams()[0].get('bulan') ?? undefined

/** The bills of a month, for a page of their own or a part of the home, which has no bar for its button. */
export function BillsMonth({ hasBar = false }) {
  // Without a month in the address this passes undefined. The month that is really shown is then
  // read from list.month, not from the query.
  const bills = useCore((core) => core.bills.list, useChosenMonth())
  // With hasBar the button for receiving money is left out of the list, because the page around it
  // shows one with the same test id in its bottom bar.
  return (
    <Box data-testid="bills-month">
      <Loaded from={bills}>
        {(list) => <Bills list={list} canReceive={list.canReceive && !hasBar} />}
      </Loaded>
    </Box>
  )
}

function Bills({ list, canReceive }: { list: BillList; canReceive: boolean }) {
  const [params, setParams] = useSearchParams()
  const status = params.get('status') ?? ALL
  // The given keys replace the whole query, so a key that is not passed is dropped: choosing
  // another month also clears the status filter. Replacing the history entry lets one step back
  // leave the list, however often the filter was changed, and the scroll position stays.
  const show = (next: Record<string, string>) =>
    setParams(next, { replace: true, preventScrollReset: true })
  // Choosing the status that is already active switches the filter off. With status=PAID in the
  // address, PAID again leaves only bulan, while another status takes its place. Spreading false
  // adds no key.
  const choose = (value: string) =>
    show({ bulan: list.month, ...(value !== ALL && value !== status && { status: value }) })
  // Filters the loaded cards only, without asking the core again. The counts in the filter bar
  // come from the full list, so they stay the same whichever status is chosen.
  const cards = list.cards.filter((card) => status === ALL || card.status === status)
  return (
    <Stack useFlexGap spacing={1.5} sx={{ pt: 1 }}>
      <SelectField
        label="Bulan"
        options={list.months}
        value={list.month}
        onChange={({ target }) => show({ bulan: target.value })}
        testId="bills-period"
      />
      <Card sx={{ px: 2, py: 1 }}>
        <KeyValueRow label="Ditagih bulan ini" value={list.billedText} strong />
        <KeyValueRow label="Sudah dibayar" value={list.paidText} />
      </Card>
      <NextSteps list={list} />
      {list.readyText && (
        <Typography variant="body2" color="textSecondary" data-testid="bills-ready-text">
          {list.readyText}
        </Typography>
      )}
      {list.earlyText && (
        <Typography variant="body2" color="textSecondary" data-testid="bills-early">
          {list.earlyText}
        </Typography>
      )}
      {list.readyElsewhere.map(({ month, label }) => (
        <Button
          key={month}
          variant="outlined"
          fullWidth
          onClick={() => show({ bulan: month })}
          data-testid={`bills-ready-${month}`}
        >
          {label}
        </Button>
      ))}
      {canReceive && (
        <Button
          component={Link}
          to="/terima-bayar"
          variant="outlined"
          fullWidth
          startIcon={<Add />}
          data-testid="bills-receive"
        >
          Terima pembayaran
        </Button>
      )}
      <Button component={Link} to="/tagihan/belum-bayar" fullWidth data-testid="bills-unpaid">
        Belum bayar & pengingat
      </Button>
      <FilterBar
        options={[
          { value: ALL, label: `Semua (${list.cards.length})` },
          ...list.statuses.map(({ status, label, count }) => ({
            value: status as string,
            label: `${label} (${count})`,
          })),
        ]}
        value={status}
        onChange={choose}
        testId="bills-filter"
      />
      {list.cards.length === 0 && <EmptyMessage>{list.emptyText}</EmptyMessage>}
      {cards.length > 0 && (
        <>
          <VirtualList
            id={`bills-${list.month}-${status}`}
            items={cards}
            keyOf={({ id }) => id}
            height={billCardHeight}
            gap={8}
          >
            {(card) => <BillCardButton card={card} />}
          </VirtualList>
          <Typography variant="caption" color="textSecondary" sx={{ textAlign: 'center' }}>
            {cards.length} tagihan
          </Typography>
        </>
      )}
    </Stack>
  )
}

/** What is left to do with the bills of this month. */
function NextSteps({ list: { readyIds, unsentIds, monthText, isPast } }: { list: BillList }) {
  const navigate = useNavigate()
  const issue = useAction((core) => core.payments.issueInvoices)
  // The ids travel in the navigation state, not in the address, so the sending page depends on
  // being reached through this call.
  const send = (ids: string[]) => navigate('/tagihan/kirim', { state: { ids } })
  const issueAll = async () => {
    const isSure = await askConfirmation({
      title: `Terbitkan ${readyIds.length} tagihan ${monthText}?`,
      text: `Tagihan yang sudah terbit dikirim ke penghuni lewat WA satu per satu. Tagihan yang menunggu meteran atau perlu dicek tidak ikut.${
        isPast ? ' Sudah dibayar? Catat dulu di Terima pembayaran.' : ''
      }`,
      yes: 'Terbitkan',
      testId: 'bills-issue-ok',
    })
    // A refused question gives false here and nothing is issued. The ids to send are those the
    // core returns, not readyIds, so the sending page follows what was issued rather than what was
    // asked for.
    const issued = isSure && (await issue.run(readyIds))
    if (issued) send(issued.value)
  }
  return (
    <>
      {readyIds.length > 0 && (
        <Button
          variant="contained"
          fullWidth
          startIcon={<SendOutlined />}
          onClick={issueAll}
          disabled={issue.busy}
          sx={{ px: 1 }}
          data-testid="bills-issue-all"
        >
          Terbitkan semua yang siap ({readyIds.length})
        </Button>
      )}
      {unsentIds.length > 0 && (
        <Button
          variant="outlined"
          fullWidth
          startIcon={<ChatOutlined />}
          onClick={() => send(unsentIds)}
          data-testid="bills-queue"
        >
          Kirim WA tagihan ({unsentIds.length})
        </Button>
      )}
    </>
  )
}
