// "Pembayaran disimpan" must be read before "Printer tidak menjawab" takes its place.
const READING_MS = 1_500

/** Shows messages one after the other, each for long enough to be read. */
export function inTurn<Message extends { text: string }>(show: (message: Message) => void) {
  let lastText: string | undefined
  let freeAt = 0
  return (message: Message) => {
    const now = Date.now()
    // The same text again has no need to wait for itself.
    const at = message.text === lastText ? now : Math.max(now, freeAt)
    lastText = message.text
    freeAt = at + READING_MS
    if (at > now) setTimeout(show, at - now, message)
    else show(message)
  }
}
