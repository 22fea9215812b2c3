import ContentCopyOutlined from '@mui/icons-material/ContentCopyOutlined'
import { Button, Card, Stack } from '@mui/material'
import { useState } from 'react'
import { useAction } from '../../../ui/core'
import { ListRow } from '../../../ui/ListRow'
import { CancelPaymentDialog } from '../../billing/screens/CancelPaymentDialog'
import type { HomeMoney } from './MoneyBlock'

/** Two payments of one bill that look like one: somebody says what they are. */
export function TwicePaidCards({ money }: { money: HomeMoney }) {
  const { twicePaid, canKeepTwice, canCancelPayments } = money
  const keep = useAction((core) => core.payments.keepBothPayments, 'Dua pembayaran dibiarkan')
  const [cancelled, setCancelled] = useState<(typeof twicePaid)[number]['payment']>()
  return (
    <>
      {twicePaid.map(({ invoiceId, number, title, details, payment }) => (
        <Card
          key={invoiceId}
          sx={{ bgcolor: 'errorContainer.main', color: 'errorContainer.contrastText' }}
        >
          <ListRow
            inItem
            icon={ContentCopyOutlined}
            title={title}
            details={details}
            to={`/tagihan/${invoiceId}`}
            testId={`home-dup-${number}`}
          />
          <Stack
            direction="row"
            useFlexGap
            spacing={1}
            sx={{ flexWrap: 'wrap', justifyContent: 'flex-end', px: 1, pb: 1 }}
          >
            {canKeepTwice && (
              <Button
                color="inherit"
                disabled={keep.busy}
                onClick={() => keep.run(payment.id)}
                data-testid={`home-dup-keep-${number}`}
              >
                Benar dua kali
              </Button>
            )}
            {canCancelPayments && (
              <Button
                color="inherit"
                onClick={() => setCancelled(payment)}
                data-testid={`home-dup-void-${number}`}
              >
                Batalkan salah satu
              </Button>
            )}
          </Stack>
        </Card>
      ))}
      {cancelled && (
        <CancelPaymentDialog payment={cancelled} onClose={() => setCancelled(undefined)} />
      )}
    </>
  )
}
