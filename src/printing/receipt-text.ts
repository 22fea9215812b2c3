import { composed, isQrLine, type ReceiptLine, receiptLine } from './receipt-line'

export const charactersPerLine = (paperWidthMm: number) => (paperWidthMm < 80 ? 32 : 48)

export function wrapWords(text: string, width: number): string[] {
  const pieces = new RegExp(`\\S{1,${width}}`, 'g') // a word wider than the paper is cut
  return composed(text)
    .replaceAll('\r', '')
    .split('\n')
    .flatMap((paragraph) => {
      const full: string[] = []
      let line = ''
      for (const word of paragraph.match(pieces) ?? []) {
        if (line && line.length + 1 + word.length > width) {
          full.push(line)
          line = ''
        }
        line += line ? ` ${word}` : word
      }
      return [...full, line]
    })
}

/** Left and right text on one line. The right one is mostly money: it is kept at the left's cost. */
export function twoColumnText(left: string, right: string, width: number): string {
  const end = composed(right)
  const room = width - end.length - 1
  return room > 0
    ? composed(left)
        .slice(0, room)
        .padEnd(room + 1) + end
    : end.slice(-width)
}

export const separatorLine = (width: number): ReceiptLine => receiptLine('-'.repeat(width))

export const centeredLines = (
  text: string,
  width: number,
  bold = false,
  big = false,
): ReceiptLine[] =>
  wrapWords(text, width).map((line) => receiptLine(line, { align: 'center', bold, big }))

/** What a share sheet takes: the look is lost, and QR codes are left out. */
export const receiptLinesText = (lines: readonly ReceiptLine[], width: number) =>
  lines
    .filter((line) => !isQrLine(line))
    .map(({ text, align }) => {
      if (align === 'left') return text
      const room = Math.max(0, width - text.length)
      return ' '.repeat(align === 'right' ? room : Math.floor(room / 2)) + text
    })
    .join('\n')
