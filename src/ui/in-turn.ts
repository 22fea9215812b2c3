// "Pembayaran disimpan" must be read before "Printer tidak menjawab" takes its place.
const READING_MS = 1_500

interface Told {
  text: string
  /** Only says that something went well: while it waits, the next one may take its place. */
  isDone?: boolean
}

/**
 * Shows messages one after the other, each for long enough to be read. Who saves forty readings in
 * a row hears of the last one, and not half a minute later that one was refused.
 */
export function inTurn<Message extends Told>(show: (message: Message) => void) {
  let last: { text: string; isDone: boolean; at: number; timer?: NodeJS.Timeout } | undefined
  return (message: Message) => {
    const { text, isDone = false } = message
    const now = Date.now()
    const follows = last && last.text !== text ? last.at + READING_MS : now
    const takesPlace = isDone && last?.isDone && last.at > now
    const at = takesPlace ? last!.at : Math.max(now, follows)
    if (takesPlace) clearTimeout(last!.timer)
    last = { text, isDone, at }
    if (at > now) last.timer = setTimeout(show, at - now, message)
    else show(message)
  }
}
