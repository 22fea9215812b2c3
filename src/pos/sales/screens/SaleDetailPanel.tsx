/*
 * Shows one sale: its receipt in fixed-width letters, payment proofs, refunds, a bill it paid and
 * a note, above a bar of buttons. SaleDetailPanel loads the detail by id and gets a sale or a
 * refusal; the parts below take what they show from that one object. Whether a button appears or
 * can be pressed follows from flags in it, such as canRefund, canVoid and hasPrinter, so the rules
 * about a sale are not decided here. Receipts and return notes go out through useDelivery, whose
 * busy flag locks the buttons meanwhile.
 */
import AssignmentReturnOutlined from '@mui/icons-material/AssignmentReturnOutlined'
import Block from '@mui/icons-material/Block'
import PrintOutlined from '@mui/icons-material/PrintOutlined'
import Share from '@mui/icons-material/Share'
import { Alert, AlertTitle, Box, Button, Card, IconButton, Stack, Typography } from '@mui/material'
import { useState } from 'react'
import { Link } from 'react-router'
import { useCore } from '../../../ui/core'
import { useDelivery } from '../../../ui/delivery'
import { EmptyMessage, Loaded } from '../../../ui/Loaded'
import { BottomBar } from '../../../ui/Page'
import { PaddedSectionTitle } from '../../../ui/rows'
import { PaymentProofSection } from '../../payment-proofs/screens/PaymentProofSection'
import { SaleVoidDialog } from '../../voids/screens/SaleVoidDialog'
import type { SaleDetail } from '../sale-detail'

/** A sale with its receipt, for a page of its own or beside the list. */
export function SaleDetailPanel({ id }: { id: string }) {
  // The answer holds a sale, or a refusal in words, for example when the sale belongs to another
  // outlet. The refusal then takes the place of the receipt.
  const detail = useCore((core) => core.sales.detail, id)
  return (
    <Loaded from={detail}>
      {({ sale, refusal }) =>
        sale ? <Sale sale={sale} /> : <EmptyMessage>{refusal}</EmptyMessage>
      }
    </Loaded>
  )
}

/**
 * A part without data is left out. The refunds are tested with length > 0 because React would
 * print a bare 0 on the page. The buttons stand outside the inner stack, so they come last
 * whatever is shown above them.
 */
const Sale = ({ sale }: { sale: SaleDetail }) => (
  <Stack component="section" sx={{ flex: 1 }}>
    <Stack spacing={2} sx={{ pb: 3 }}>
      {sale.voidedText && (
        <Alert severity="error" icon={<Block />} data-testid="sale-voided">
          <AlertTitle>Transaksi dibatalkan</AlertTitle>
          {sale.voidedText}
        </Alert>
      )}
      <ReceiptText {...sale.receipt} />
      <PaymentProofSection saleId={sale.id} />
      {sale.refunds.length > 0 && (
        <Box>
          <PaddedSectionTitle>Retur</PaddedSectionTitle>
          <Stack spacing={1}>
            {sale.refunds.map((refund) => (
              <Refund key={refund.id} refund={refund} hasPrinter={sale.hasPrinter} />
            ))}
          </Stack>
        </Box>
      )}
      {sale.bill && <PaidBill bill={sale.bill} />}
      {sale.note && (
        <Typography variant="body2" color="textSecondary" data-testid="sale-note">
          {sale.note}
        </Typography>
      )}
    </Stack>
    <SaleButtons sale={sale} />
  </Stack>
)

/** As it is printed; a wide paper is made smaller until it fits. */
const ReceiptText = ({ text, width }: SaleDetail['receipt']) => (
  <Card sx={{ p: 2 }}>
    <Box sx={{ containerType: 'inline-size' }}>
      <Box
        component="pre"
        data-testid="sale-receipt"
        sx={{
          m: 0,
          mx: 'auto',
          width: 'max-content',
          fontFamily: 'monospace',
          // A letter of these fonts is at most 0.61 times as wide as it is high.
          fontSize: `min(13px, ${100 / width / 0.61}cqw)`,
          lineHeight: 1.3,
        }}
      >
        {text}
      </Box>
    </Box>
  </Card>
)

interface RefundProps {
  /**
   * Taken from the type of the list, so a change to the refunds in SaleDetail shows up here as a
   * type error.
   */
  refund: SaleDetail['refunds'][number]
  hasPrinter: boolean
}

/**
 * The text beside the amount may wrap, but the amount itself stays in one piece. The button sends
 * the note out with asCopy, since the return was made earlier.
 */
function Refund({ refund: { id, number, totalText, details }, hasPrinter }: RefundProps) {
  const note = useDelivery((core) => core.sales.deliverReturnNote)
  // The label and the icon tell which way the note will go, but run gets the same arguments in
  // both cases: a printer or sharing is not chosen in this component.
  const label = hasPrinter ? 'Cetak nota retur' : 'Bagikan nota retur'
  return (
    <Card sx={{ display: 'flex', alignItems: 'center', gap: 2, pl: 2, pr: 1, py: 1 }}>
      <AssignmentReturnOutlined color="action" />
      <Box sx={{ flex: 1, minWidth: 0 }}>
        <Typography>
          {number} · <span style={{ whiteSpace: 'nowrap' }}>{totalText}</span>
        </Typography>
        <Typography variant="body2" color="textSecondary">
          {details}
        </Typography>
      </Box>
      <IconButton
        title={label}
        disabled={note.busy}
        onClick={() => note.run(id, { asCopy: true })}
        data-testid="sale-refund-note"
      >
        {hasPrinter ? <PrintOutlined /> : <Share />}
      </IconButton>
    </Card>
  )
}

/** Its payment is cancelled on the bill, which then returns the sale as well. */
const PaidBill = ({ bill }: { bill: NonNullable<SaleDetail['bill']> }) => (
  <Card sx={{ px: 2, py: 1.5 }} data-testid="sale-bill">
    <Typography>{bill.text}</Typography>
    {bill.canOpen && (
      <Button component={Link} to={`/tagihan/${bill.id}`} sx={{ ml: -1 }}>
        Buka tagihan
      </Button>
    )}
  </Card>
)

/**
 * Sharing and printing run the same delivery, so while one is busy both buttons are disabled.
 * Sharing asks for text and works without a printer; printing is disabled without one. Returning
 * and cancelling appear only when the sale allows them.
 */
function SaleButtons({ sale: { id, canRefund, canVoid, hasPrinter } }: { sale: SaleDetail }) {
  const receipt = useDelivery((core) => core.sales.deliverReceipt)
  // The dialog is mounted only while this is true, so it asks for its data when it is opened and
  // not with every sale that is looked at.
  const [isVoiding, setVoiding] = useState(false)
  return (
    <BottomBar>
      <Stack direction="row" useFlexGap spacing={1} sx={twoInLine}>
        {canRefund && (
          <Button
            variant="outlined"
            startIcon={<AssignmentReturnOutlined />}
            component={Link}
            to={`/transaksi/${id}/retur`}
            data-testid="sale-refund"
          >
            Retur
          </Button>
        )}
        {canVoid && (
          <Button
            variant="outlined"
            color="error"
            startIcon={<Block />}
            onClick={() => setVoiding(true)}
            data-testid="sale-void"
          >
            Batalkan
          </Button>
        )}
        <Button
          variant="outlined"
          startIcon={<Share />}
          disabled={receipt.busy}
          onClick={() => receipt.run(id, { asText: true })}
          data-testid="sale-share"
        >
          Bagikan
        </Button>
        <Button
          variant="contained"
          startIcon={<PrintOutlined />}
          disabled={receipt.busy || !hasPrinter}
          onClick={() => receipt.run(id)}
          data-testid="sale-print"
        >
          Cetak ulang
        </Button>
      </Stack>
      {isVoiding && <SaleVoidDialog saleId={id} onClose={() => setVoiding(false)} />}
    </BottomBar>
  )
}

/**
 * Two buttons of at least 40% fit in a line, but three would need 120%, so a third one wraps. They
 * grow to fill their line: with three buttons, the last takes a whole line.
 */
const twoInLine = {
  flexWrap: 'wrap',
  '& > *': { flex: '1 1 auto', minWidth: '40%', px: 1, whiteSpace: 'nowrap' },
}
