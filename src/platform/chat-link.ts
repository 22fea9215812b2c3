import { normalizeIdPhone } from '../values/account-rules'

const CHAT = 'https://wa.me'

/** For a text that others get: a tap on it opens a chat with that number. */
export const whatsAppLink = (phone: string) => `${CHAT}/${normalizeWhatsAppPhone(phone)}`

/** Opens a chat with that number and the text ready to be sent. */
export const whatsAppChatUri = (phone: string, text: string) =>
  `${whatsAppLink(phone)}?text=${encodeURIComponent(text)}`

/** With its country and nothing but digits: "0812-3456-7890" → "6281234567890" */
export const normalizeWhatsAppPhone = (phone: string) =>
  // Written without its 0, a number from here would be one in another country.
  (normalizeIdPhone(phone) ?? phone).replace(/\D/g, '').replace(/^0/, '62')
