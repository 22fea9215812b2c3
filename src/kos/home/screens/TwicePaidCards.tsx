/*
 * Draws a red card for each entry of `money.twicePaid`, with a row that leads to the bill and up
 * to two ways to settle it. Keeping runs at once from `KeepButton`. Cancelling takes two steps:
 * the button only puts the payment into state, and the dialog below the list does the rest. The
 * two rights in `money` decide which buttons appear, so a card may have none.
 */
import ContentCopyOutlined from '@mui/icons-material/ContentCopyOutlined'
import { Button, Card, Stack } from '@mui/material'
import { useState } from 'react'
import { useAction } from '../../../ui/core'
import { ListRow } from '../../../ui/ListRow'
import { CancelPaymentDialog } from '../../billing/screens/CancelPaymentDialog'
import type { HomeMoney } from './MoneyBlock'

/** Bills that got more than they came to, or two payments that look like one: somebody says what they are. */
export function TwicePaidCards({ money }: { money: HomeMoney }) {
  const { twicePaid, canKeepTwice, canCancelPayments } = money
  // One dialog serves all the cards, so the state holds the payment itself; undefined means
  // closed. Cancelling is offered only where `isTwice` is true.
  const [cancelled, setCancelled] = useState<(typeof twicePaid)[number]['payment']>()
  return (
    <>
      {twicePaid.map(({ invoiceId, number, title, details, payment, isTwice }) => (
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
              <KeepButton
                paymentId={payment.id}
                isTwice={isTwice}
                testId={`home-dup-keep-${number}`}
              />
            )}
            {isTwice && canCancelPayments && (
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

interface KeepButtonProps {
  paymentId: string
  /**
   * Changes the words alone: the same action runs with the same payment id either way.
   */
  isTwice: boolean
  testId: string
}

/**
 * A component of its own, so that each card has its own `busy` and a running action disables only
 * that card's button.
 */
function KeepButton({ paymentId, isTwice, testId }: KeepButtonProps) {
  const keep = useAction(
    (core) => core.payments.keepBothPayments,
    isTwice ? 'Dua pembayaran dibiarkan' : 'Kelebihannya jadi saldo penghuni',
  )
  return (
    <Button
      color="inherit"
      disabled={keep.busy}
      onClick={() => keep.run(paymentId)}
      data-testid={testId}
    >
      {isTwice ? 'Benar dua kali' : 'Jadikan saldo'}
    </Button>
  )
}
