import { whatsAppChatUri } from '../platform/chat-link'
import { openLink, shareText } from '../platform/share'
import { showSnack } from './snackbar'

/**
 * Writes to somebody: a chat with the text ready to be sent, or the share sheet where no number is
 * known or it is masked. Like the share sheet it opens no later than a few seconds after a tap.
 * Says whether the text went on its way.
 */
export async function openWhatsAppChat(
  phone: string | null | undefined,
  text: string,
): Promise<boolean> {
  if (!phone?.trim() || phone.includes('•')) return (await shareText(text)) !== undefined
  const isOpen = openLink(whatsAppChatUri(phone, text))
  if (!isOpen) showSnack('WhatsApp tidak bisa dibuka')
  return isOpen
}
