/*
 * Shows one bill, found by the id in the address, with its sections stacked above a bar that
 * offers the next step. The bill is read through the core and handed down whole, and its own flags
 * decide which buttons appear. A pending bill can be issued and sent in one tap; later the bar
 * leads to the payment page instead.
 */
import PaymentsOutlined from '@mui/icons-material/PaymentsOutlined'
import SendOutlined from '@mui/icons-material/SendOutlined'
import { Button, Stack } from '@mui/material'
import { Link, useParams } from 'react-router'
import { useAction, useCore } from '../../../ui/core'
import { Loaded } from '../../../ui/Loaded'
import { BottomBar, MissingText, Page } from '../../../ui/Page'
import type { BillDetail } from '../bill-detail'
import { BillHeader } from './BillHeader'
import { BillLines } from './BillLines'
import { BillPayments } from './BillPayments'
import { useSendBill } from './send-bill'

export function Component() {
  const { id = '' } = useParams()
  const bill = useCore((core) => core.bills.detail, id)
  // The key makes React start afresh for another id, so a dialog opened for one bill can't stay
  // open over the next.
  return (
    <Page title={bill.data ? `Tagihan ${bill.data.number}` : 'Tagihan'} width={720}>
      <Loaded from={bill}>{(loaded) => <Bill key={id} bill={loaded} />}</Loaded>
    </Page>
  )
}

/**
 * Sending here changes nothing about the issuing: a payable bill can be sent again, and an earlier
 * sending only changes the label.
 */
function Bill({ bill }: { bill: BillDetail }) {
  const send = useSendBill()
  return (
    <Stack component="section" data-testid="bill-detail" sx={{ flex: 1 }}>
      <BillHeader bill={bill} />
      <BillLines bill={bill} />
      {bill.isPayable && (
        <Button
          variant="outlined"
          fullWidth
          startIcon={<SendOutlined />}
          disabled={send.busy}
          onClick={() => send.run(bill.id)}
          sx={{ mt: 1.5 }}
          data-testid="bill-send"
        >
          {bill.sentText ? 'Kirim WA lagi' : 'Kirim WA tagihan'}
        </Button>
      )}
      <BillPayments bill={bill} />
      <NextStep bill={bill} />
    </Stack>
  )
}

/** A bill is first issued and then paid. */
function NextStep({ bill }: { bill: BillDetail }) {
  const issue = useAction((core) => core.payments.issueInvoice)
  const send = useSendBill()
  // The message goes out only if issuing returned something truthy, so a bill that failed to be
  // issued is not sent.
  const issueAndSend = async () => {
    if (await issue.run(bill.id)) await send.run(bill.id)
  }
  if (bill.isPending) {
    return (
      <BottomBar>
        <MissingText>{!bill.canIssue && !bill.isWaiting && 'Dikirim oleh pengelola'}</MissingText>
        <Button
          variant="contained"
          fullWidth
          startIcon={<SendOutlined />}
          disabled={!bill.canIssue || issue.busy || send.busy}
          onClick={issueAndSend}
          data-testid="bill-issue"
        >
          {bill.isWaiting ? 'Isi angka meteran dulu' : 'Terbitkan & kirim WA'}
        </Button>
      </BottomBar>
    )
  }
  // A pending bill has returned above, so it never offers payment here. Without canReceive the
  // result is false, which React draws as nothing.
  return (
    bill.canReceive && (
      <BottomBar>
        <Button
          component={Link}
          to="bayar"
          variant="contained"
          fullWidth
          startIcon={<PaymentsOutlined />}
          data-testid="bill-pay"
        >
          Terima bayar
        </Button>
      </BottomBar>
    )
  )
}
