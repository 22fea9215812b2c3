/*
 * Lets one choose who is paying: those who owe first, then those who can pay ahead, under a
 * heading. Both groups come from the core separately and are searched together in one virtual
 * list. Choosing a row only adds the tenant to the address, and the screen around it then shows
 * the form. Payments that failed to store stand on top, whether or not the lists have loaded.
 */
import PriorityHigh from '@mui/icons-material/PriorityHigh'
import ReceiptLongOutlined from '@mui/icons-material/ReceiptLongOutlined'
import { Box, Card, ListItemIcon, Typography } from '@mui/material'
import { useState } from 'react'
import { useCore } from '../../../ui/core'
import { ListRow } from '../../../ui/ListRow'
import { EmptyMessage, Loaded } from '../../../ui/Loaded'
import { VirtualList } from '../../../ui/VirtualList'
import { TenantSearchField } from '../../tenancies/screens/tenant-search'
import type { Payer } from '../payers'
import { FailedPayments } from './FailedPayments'

/** As many are in sight at once. */
const FEW = 8

/**
 * The two lists are nested so that Payers gets both at once and need not handle one that is
 * missing.
 */
export function PayerList() {
  const payers = useCore((core) => core.bills.payers)
  const early = useCore((core) => core.bills.earlyPayers)
  const { data: note } = useCore((core) => core.bills.unpayableNote)
  const { data: failed = [] } = useCore((core) => core.payments.failedPayments)
  return (
    <>
      <FailedPayments failed={failed} />
      <Loaded from={payers}>
        {(owing) => (
          <Loaded from={early}>{(others) => <Payers owing={owing} early={others} />}</Loaded>
        )}
      </Loaded>
      {note && (
        <Typography
          variant="body2"
          color="textSecondary"
          sx={{ py: 2, textAlign: 'center' }}
          data-testid="pay-note"
        >
          {note}
        </Typography>
      )}
    </>
  )
}

/**
 * Marks the row of the heading within the list and serves as its key, next to the customer ids of
 * the other rows.
 */
const EARLY = 'early'

/** Who owes nothing stands below those who do. */
function Payers({ owing, early }: { owing: Payer[]; early: Payer[] }) {
  const [typed, setTyped] = useState('')
  // An empty field gives one empty word, which every text contains, so all payers match. "Budi 12"
  // gives "budi" and "12", and both must occur, in whatever order. Only the typed side is put in
  // lower case here, so search has to be in lower case already.
  const words = typed.toLowerCase().split(/\s+/)
  const matching = (payers: Payer[]) =>
    payers.filter(({ search }) => words.every((word) => search.includes(word)))
  const [found, foundEarly] = [matching(owing), matching(early)]
  // The heading is a row like the others, and is there only if somebody stands below it. With 2
  // found who owe and 3 who don't, the list has 6 rows; with none of the latter it has 2.
  const rows = [...found, ...(foundEarly.length > 0 ? ([EARLY] as const) : []), ...foundEarly]
  // Looks at the full lists and not at the found ones: a search without a match must keep its
  // field, or it could not be changed.
  if (owing.length === 0 && early.length === 0) return <AllPaid />
  return (
    <Box data-testid="pay-rooms">
      {owing.length + early.length > FEW && (
        <TenantSearchField value={typed} onChange={setTyped} testId="pay-search" />
      )}
      {owing.length === 0 ? (
        <AllPaid />
      ) : (
        <Typography variant="body2" color="textSecondary" sx={{ py: 1 }}>
          Pilih yang membayar (yang telat paling atas).
        </Typography>
      )}
      {rows.length === 0 ? (
        <EmptyMessage>Tidak ada yang cocok.</EmptyMessage>
      ) : (
        <Card>
          <VirtualList
            id="payers"
            items={rows}
            keyOf={(row) => (row === EARLY ? EARLY : row.customerId)}
            height={() => 72}
          >
            {(row) =>
              row === EARLY ? (
                <Typography sx={{ px: 2, pt: 2, fontWeight: 600 }}>
                  Untuk tagihan berikutnya
                </Typography>
              ) : (
                <PayerRow payer={row} />
              )
            }
          </VirtualList>
        </Card>
      )}
    </Box>
  )
}

/**
 * Used alone when there is nobody to list, and above the early payers when nobody owes.
 */
const AllPaid = () => <EmptyMessage>Semua tagihan yang terbit sudah lunas.</EmptyMessage>

/**
 * The link has a query and no path, so it stays on this screen, which reads penghuni and shows the
 * form for that tenant.
 */
const PayerRow = ({ payer: { customerId, number, title, details, isLate } }: { payer: Payer }) => (
  <ListRow
    inItem
    leading={
      <ListItemIcon>
        {isLate ? <PriorityHigh color="error" /> : <ReceiptLongOutlined />}
      </ListItemIcon>
    }
    title={title}
    details={details}
    to={`?penghuni=${customerId}`}
    testId={`pay-room-${number}`}
  />
)
