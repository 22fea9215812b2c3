import type { Day } from '../values/days'
import { groupDigits, rupiahText } from '../values/money'
import { type ReceiptLine, receiptLine } from './receipt-line'
import { centeredLines, separatorLine, twoColumnText, wrapWords } from './receipt-text'

/** All that a receipt for a paid bill tells. */
export interface PaymentReceipt {
  number: string
  businessName: string
  payer: string
  /** undefined: it was brought for the next bill. */
  bill:
    | {
        number: string
        /** "2026-03" */
        period: string
        /** What it still lacks. */
        balance: number
      }
    | undefined
  /** Where the business is, whatever zone the phone is set to. */
  paidOn: Day
  method: string
  receiver: string
  amount: number
  /** How the payment was spread over the lines of the bill. */
  allocations: readonly { label: string; amount: number }[]
  note: string | undefined
  footer: string | undefined
}

export function paymentReceiptLines(receipt: PaymentReceipt, width: number): ReceiptLine[] {
  const left = (text: string) => wrapWords(text, width).map((line) => receiptLine(line))
  const pair = (label: string, value: string, bold = false) =>
    receiptLine(twoColumnText(label, value, width), { bold })
  const separator = separatorLine(width)
  return [
    ...centeredLines(receipt.businessName, width, true, true),
    separator,
    ...centeredLines('KUITANSI', width, true),
    receiptLine(receipt.number, { align: 'center', bold: true }),
    separator,
    ...left(`Tanggal ${receipt.paidOn}`),
    ...left(`Diterima dari ${receipt.payer}`),
    ...left(billText(receipt)),
    separator,
    ...receipt.allocations.flatMap(({ label, amount }) => [
      ...left(label),
      receiptLine(rupiahText(amount), { align: 'right' }),
    ]),
    separator,
    pair('Jumlah', rupiahText(receipt.amount), true),
    pair('Cara bayar', receipt.method),
    ...(receipt.bill ? [pair('Sisa tagihan', rupiahText(receipt.bill.balance))] : []),
    pair('Penerima', receipt.receiver),
    ...(receipt.note ? left(receipt.note) : []),
    ...(receipt.footer ? centeredLines(receipt.footer, width) : []),
  ]
}

/** For the chat and the PDF. */
export const paymentReceiptText = (receipt: PaymentReceipt) =>
  [
    receipt.businessName,
    `KUITANSI ${receipt.number}`,
    `Tanggal ${receipt.paidOn}`,
    `Diterima dari ${receipt.payer}`,
    billText(receipt),
    ...receipt.allocations.map(({ label, amount }) => `${label}: ${plainRupiah(amount)}`),
    `Jumlah ${plainRupiah(receipt.amount)} (${receipt.method})`,
    receipt.bill && `Sisa tagihan ${plainRupiah(receipt.bill.balance)}`,
    `Penerima ${receipt.receiver}`,
    receipt.note,
    receipt.footer,
  ]
    .filter((line) => line !== undefined)
    .join('\n')

const billText = ({ bill }: PaymentReceipt) =>
  bill ? `Tagihan ${bill.number} (periode ${bill.period})` : 'Untuk tagihan berikutnya'

/** "Rp-5.000": within a sentence a sign before "Rp" would read as a dash. */
const plainRupiah = (amount: number) => `Rp${groupDigits(amount)}`
