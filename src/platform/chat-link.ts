import { normalizeIdPhone } from '../values/account-rules'

const CHAT = 'https://wa.me'

/** Opens a chat with that number and the text ready to be sent. */
export const whatsAppChatUri = (phone: string, text: string) =>
  `${CHAT}/${normalizeWhatsAppPhone(phone)}?text=${encodeURIComponent(text)}`

/** With its country and nothing but digits: "0812-3456-7890" → "6281234567890" */
export const normalizeWhatsAppPhone = (phone: string) =>
  // Written without its 0, a number from here would be one in another country.
  (normalizeIdPhone(phone) ?? phone).replace(/\D/g, '').replace(/^0/, '62')
