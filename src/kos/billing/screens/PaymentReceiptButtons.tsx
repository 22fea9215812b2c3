import { useAction } from '../../../ui/core'
import { ReceiptDeliveryButtons } from '../../../ui/ReceiptDeliveryButtons'
import { openWhatsAppChat } from '../../../ui/whatsapp-chat'

interface PaymentReceiptButtonsProps {
  paymentId: string
  /** Right after the payment, when a print may open the cash drawer. */
  isNew?: boolean
}

/** The receipt of a payment, into the tenant's chat or on paper. */
export function PaymentReceiptButtons({ paymentId, isNew = false }: PaymentReceiptButtonsProps) {
  const chat = useAction((core) => async () => {
    const { phone, text } = await core.payments.receiptWaText(paymentId)
    await openWhatsAppChat(phone, text)
  })
  return (
    <ReceiptDeliveryButtons
      paymentId={paymentId}
      onChat={() => chat.run()}
      deliver={({ payments }) => (isNew ? payments.deliverNewReceipt : payments.deliverReceiptCopy)}
    />
  )
}
