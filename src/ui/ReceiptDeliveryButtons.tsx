import ChatOutlined from '@mui/icons-material/ChatOutlined'
import PictureAsPdfOutlined from '@mui/icons-material/PictureAsPdfOutlined'
import PrintOutlined from '@mui/icons-material/PrintOutlined'
import { Button, Stack } from '@mui/material'
import type { Delivery } from '../printing/delivery'
import { useCore } from './core'
import type { CoreClient } from './core-connection'
import { useDelivery } from './delivery'

interface ReceiptDeliveryButtonsProps {
  paymentId: string
  /** Opens the payer's chat with the receipt in it. */
  onChat: () => void
  /** Prints the receipt or gives its PDF: the core decides when it is asked. */
  deliver: (core: CoreClient) => (paymentId: string) => Promise<Delivery>
}

/** The ways in which the payer gets the receipt. */
export function ReceiptDeliveryButtons({
  paymentId,
  onChat,
  deliver,
}: ReceiptDeliveryButtonsProps) {
  const { data: hasPrinter } = useCore((core) => core.printer.hasPrinter)
  const delivery = useDelivery(deliver)
  const [Icon, label] = hasPrinter ? [PrintOutlined, 'Cetak'] : [PictureAsPdfOutlined, 'PDF']
  return (
    <Stack direction="row" useFlexGap spacing={1.5} sx={{ flexWrap: 'wrap' }}>
      <Button
        variant="outlined"
        sx={{ flex: 'auto', whiteSpace: 'nowrap' }}
        startIcon={<ChatOutlined />}
        onClick={onChat}
        data-testid={`receipt-wa-${paymentId}`}
      >
        Kuitansi WA
      </Button>
      <Button
        variant="outlined"
        sx={{ flex: 'auto', whiteSpace: 'nowrap' }}
        startIcon={<Icon />}
        onClick={() => delivery.run(paymentId)}
        disabled={delivery.busy}
        data-testid={`receipt-print-${paymentId}`}
      >
        {label}
      </Button>
    </Stack>
  )
}
