/*
 * Checks which pieces of a text `unbroken` keeps on one line: sums, dates and numbers of two or
 * more digits, but no lone digit such as the 2 of "2 orang".
 */
import { isValidElement, type ReactElement } from 'react'
import { expect, test } from 'vitest'
import { unbroken } from './unbroken'

/**
 * Figures come back as elements and the text between them as plain strings, so this filter leaves
 * the figures in order.
 */
const keptTogether = (text: string) =>
  (unbroken(text) as unknown[])
    .filter(isValidElement)
    .map((part) => (part as ReactElement<{ children: string }>).props.children)

test.each([
  ['101-2701 · jatuh tempo 1 Jan 2027', ['101', '2701', '1 Jan 2027']],
  ['Rp1.650.000/bulan, dibayar 3 Des', ['Rp1.650.000/bulan', '3 Des']],
  ['Sisa -Rp5.000 · 081200000099', ['-Rp5.000', '081200000099']],
  ['Bulan lalu 1.480,5 kWh, 2 orang', ['1.480,5 kWh']],
  ['Tinggal sejak 4 Desember', []], // no month as the app writes it
])('no line of %o ends within a figure', (text, figures) => {
  expect(keptTogether(text)).toEqual(figures)
})
