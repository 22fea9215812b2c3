import type { CoreClient } from '../../../ui/core-connection'
import type { openWhatsAppChat } from '../../../ui/whatsapp-chat'

/** Noted only when the text went on its way: who was not reminded must not seem to be. */
export async function remindToken(
  { meters }: Pick<CoreClient, 'meters'>,
  unitId: string,
  openChat: typeof openWhatsAppChat,
) {
  const { phone, text } = await meters.tokenReminder(unitId)
  if (await openChat(phone, text)) await meters.recordTokenReminder(unitId, text)
}
