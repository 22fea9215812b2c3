import PriorityHigh from '@mui/icons-material/PriorityHigh'
import ReceiptLongOutlined from '@mui/icons-material/ReceiptLongOutlined'
import { Box, Card, ListItemIcon, Typography } from '@mui/material'
import { useState } from 'react'
import { useCore } from '../../../ui/core'
import { ListRow } from '../../../ui/ListRow'
import { EmptyMessage, Loaded } from '../../../ui/Loaded'
import { VirtualList } from '../../../ui/VirtualList'
import { TenantSearchField } from '../../tenancies/screens/tenant-search'
import type { Payer } from '../pay-form'
import { FailedPayments } from './FailedPayments'

/** As many are in sight at once. */
const FEW = 8

export function PayerList() {
  const payers = useCore((core) => core.bills.payers)
  const { data: note } = useCore((core) => core.bills.unpayableNote)
  const { data: failed = [] } = useCore((core) => core.payments.failedPayments)
  return (
    <>
      <FailedPayments failed={failed} />
      <Loaded from={payers}>{(list) => <Payers payers={list} />}</Loaded>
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

function Payers({ payers }: { payers: Payer[] }) {
  const [typed, setTyped] = useState('')
  const words = typed.toLowerCase().split(/\s+/)
  const found = payers.filter(({ search }) => words.every((word) => search.includes(word)))
  if (payers.length === 0)
    return <EmptyMessage>Semua tagihan yang terbit sudah lunas.</EmptyMessage>
  return (
    <Box data-testid="pay-rooms">
      {payers.length > FEW && (
        <TenantSearchField value={typed} onChange={setTyped} testId="pay-search" />
      )}
      <Typography variant="body2" color="textSecondary" sx={{ py: 1 }}>
        Pilih yang membayar (yang telat paling atas).
      </Typography>
      {found.length === 0 ? (
        <EmptyMessage>Tidak ada yang cocok.</EmptyMessage>
      ) : (
        <Card>
          <VirtualList
            id="payers"
            items={found}
            keyOf={({ customerId }) => customerId}
            height={() => 72}
          >
            {({ customerId, number, title, details, isLate }) => (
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
            )}
          </VirtualList>
        </Card>
      )}
    </Box>
  )
}
