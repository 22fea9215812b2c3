import type { Delivery } from '../../../printing/delivery'
import { useAction } from '../../../ui/core'
import type { CoreClient } from '../../../ui/core-connection'
import { ReceiptDeliveryButtons } from '../../../ui/ReceiptDeliveryButtons'
import { openWhatsAppChat } from '../../../ui/whatsapp-chat'

interface PaymentReceiptButtonsProps {
  paymentId: string
  /** Left out: a copy of a receipt, whose print opens no cash drawer. */
  deliver?: (core: CoreClient) => (paymentId: string) => Promise<Delivery>
}

/** The receipt of a payment, into the tenant's chat or on paper. */
export function PaymentReceiptButtons({
  paymentId,
  deliver = ({ payments }) => payments.deliverReceiptCopy,
}: PaymentReceiptButtonsProps) {
  const chat = useAction((core) => async () => {
    const { phone, text } = await core.payments.receiptWaText(paymentId)
    await openWhatsAppChat(phone, text)
  })
  return (
    <ReceiptDeliveryButtons paymentId={paymentId} onChat={() => chat.run()} deliver={deliver} />
  )
}
