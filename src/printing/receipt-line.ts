/** One printed line. It travels between the core and the screens as it stands. */
export interface ReceiptLine {
  text: string
  align: 'left' | 'center' | 'right'
  bold: boolean
  /** Double height. */
  big: boolean
}

export interface PrintQrLine extends ReceiptLine {
  qr: string
  /** Printer dots per module; without it the paper width decides. */
  qrDots?: number
}

export interface PrintBarcodeLine extends ReceiptLine {
  data: string
}

/** An "é" typed as two signs becomes one: that is what printers know and what lines are cut by. */
export const composed = (text: string) => text.normalize('NFC')

export const receiptLine = (
  text: string,
  style: Partial<Omit<ReceiptLine, 'text'>> = {},
): ReceiptLine => ({ text: composed(text), align: 'left', bold: false, big: false, ...style })

export const printQrLine = (qr: string, qrDots?: number): PrintQrLine => ({
  ...receiptLine('', { align: 'center' }),
  qr,
  ...(qrDots !== undefined && { qrDots }),
})

export const printBarcodeLine = (data: string): PrintBarcodeLine => ({
  ...receiptLine(data, { align: 'center' }),
  data,
})

export const isQrLine = (line: ReceiptLine): line is PrintQrLine => 'qr' in line

export const isBarcodeLine = (line: ReceiptLine): line is PrintBarcodeLine => 'data' in line
