import { useAction } from '../../../ui/core'
import { openWhatsAppChat } from '../../../ui/whatsapp-chat'

/** Opens the chat with a tenant's bill in it. Only what went on its way counts as sent. */
export const useSendBill = () =>
  useAction((core) => async (id: string) => {
    const { phone, text } = await core.payments.invoiceWaText(id)
    if (await openWhatsAppChat(phone, text)) await core.payments.markInvoiceSent(id)
  })
