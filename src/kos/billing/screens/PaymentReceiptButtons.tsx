import { useAction } from '../../../ui/core'
import { ReceiptDeliveryButtons } from '../../../ui/ReceiptDeliveryButtons'
import { openWhatsAppChat } from '../../../ui/whatsapp-chat'

/** The receipt of a payment, into the tenant's chat or on paper. */
export function PaymentReceiptButtons({ paymentId }: { paymentId: string }) {
  const chat = useAction((core) => async () => {
    const { phone, text } = await core.payments.receiptMessage(paymentId)
    await openWhatsAppChat(phone, text)
  })
  return (
    <ReceiptDeliveryButtons
      paymentId={paymentId}
      onChat={() => chat.run()}
      deliver={(core) => core.payments.deliverReceipt}
    />
  )
}
