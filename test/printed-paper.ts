import { readQr } from './read-qr'

/** What lies before the printer: each line as it stands on the paper, bars and codes as read by a scanner. */
export interface Paper {
  lines: string[]
  /** How often the cash drawer sprang open. */
  drawerOpened: number
  cuts: number
}

/** Does what a receipt printer does with its bytes; one that it doesn't know is a fault of the app. */
export async function printedPaper(bytes: readonly number[], widthMm: number): Promise<Paper> {
  const width = widthMm < 80 ? 32 : 48
  const paperDots = widthMm < 80 ? 384 : 576
  const paper: Paper = { lines: [], drawerOpened: 0, cuts: 0 }
  let at = 0
  let align = 0
  let text = ''
  let storedQr = ''
  const next = () => {
    const byte = bytes[at++]
    if (byte === undefined) throw new Error('A command has no end')
    return byte
  }
  const take = (count: number) => Array.from({ length: count }, next)
  const number = () => next() + 256 * next()

  function feed(line: string) {
    const room = Math.max(0, width - line.length)
    paper.lines.push(' '.repeat([0, Math.floor(room / 2), room][align]!) + line)
  }
  async function picture() {
    const [bytesPerRow, height] = [number(), number()]
    if (bytesPerRow * 8 > paperDots + 7) throw new Error('The picture is wider than the paper')
    const rows = Array.from({ length: height }, () =>
      take(bytesPerRow).flatMap((byte) => [...byte.toString(2).padStart(8, '0')].map(Number)),
    )
    text += `[QR ${await readQr(rows)}]`
  }
  function qrCommand() {
    const [kind, name, ...data] = take(number())
    if (kind !== 49) throw new Error(`Unknown code ${kind}`)
    if (name === 80) storedQr = String.fromCharCode(...data.slice(1))
    if (name === 81) text += `[QR ${storedQr}]`
  }

  const commands: Record<string, () => unknown> = {
    '27 64': () => {
      align = 0
      text = ''
    },
    '27 97': () => {
      align = next()
    },
    '27 69': next,
    '29 33': next,
    '27 100': next,
    '27 112': () => {
      take(3)
      paper.drawerOpened += 1
    },
    '29 86': () => {
      take(2)
      paper.cuts += 1
    },
    '29 104': next,
    '29 119': next,
    '29 72': next,
    '29 107': () => {
      take(1)
      text += `[BARCODE ${readCode128(take(next()))}]`
    },
    '29 118': () => {
      take(2) // "0", and the plain size
      return picture()
    },
    '29 40': () => {
      take(1)
      qrCommand()
    },
  }

  while (at < bytes.length) {
    const byte = next()
    if (byte === 10) {
      feed(text)
      text = ''
    } else if (byte === 27 || byte === 29) {
      const name = `${byte} ${next()}`
      const run = commands[name]
      if (!run) throw new Error(`Unknown command ${name}`)
      await run()
    } else {
      // What is too long goes on in the next line.
      if (text.length === width) {
        feed(text)
        text = ''
      }
      text += String.fromCharCode(byte)
    }
  }
  return paper
}

/** "{B" starts signs as they are, "{C" pairs of digits. */
function readCode128(data: number[]) {
  let read = ''
  let inPairs = false
  for (let i = 0; i < data.length; i++) {
    const sign = data[i]!
    if (sign === 123) {
      const set = String.fromCharCode(data[++i]!)
      if (set === '{') read += '{'
      else inPairs = set === 'C'
    } else read += inPairs ? String(sign).padStart(2, '0') : String.fromCharCode(sign)
  }
  return read
}
