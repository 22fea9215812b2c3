/*
 * Renders the board to plain markup without a browser and reads its headings from that.
 */
import { createElement } from 'react'
import { renderToStaticMarkup } from 'react-dom/server'
import { expect, test, vi } from 'vitest'
import { TimelineGrid } from './TimelineGrid'

test('the board is headed by rooms and days, with today marked', () => {
  vi.stubGlobal('document', {})
  // The board reads the root's font size while it renders; 16px gives a text scale of 1.
  vi.stubGlobal('getComputedStyle', () => ({ fontSize: '16px' }))
  const nothing = () => {}
  const board = createElement(TimelineGrid, {
    rows: [],
    stays: [],
    firstDay: '2026-03-01',
    days: 3,
    today: '2026-03-02',
    statusLabels: {},
    onPrevious: nothing,
    onNext: nothing,
    onStayClick: nothing,
    onDayClick: nothing,
  })
  // The styles stand inside the markup, and their CSS would otherwise be read as text.
  const markup = renderToStaticMarkup(board).replace(/<style.*?<\/style>/g, '')
  const texts = markup
    .replace(/<[^>]*>/g, ' ')
    .trim()
    .split(/\s+/)
  expect(texts.join(' ')).toBe('1–3 Mar 2026 Kamar Min 1 Sen 2 Sel 3')
  expect(markup.match(/aria-current="date"[^>]*>(\w+)/)?.[1]).toBe('Sen')
})
