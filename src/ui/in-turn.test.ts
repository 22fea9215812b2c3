import { afterEach, expect, test, vi } from 'vitest'
import { inTurn } from './in-turn'

afterEach(() => vi.useRealTimers())

test('a message can be read before the next one takes its place', () => {
  vi.useFakeTimers()
  const shown: string[] = []
  const show = inTurn(({ text }: { text: string }) => shown.push(text))
  show({ text: 'Pembayaran disimpan' })
  show({ text: 'Printer tidak menjawab' })
  vi.advanceTimersByTime(1000)
  expect(shown).toEqual(['Pembayaran disimpan'])
  vi.advanceTimersByTime(500)
  expect(shown).toEqual(['Pembayaran disimpan', 'Printer tidak menjawab'])

  show({ text: 'Printer tidak menjawab' })
  expect(shown).toHaveLength(3) // the same again is told at once
  vi.advanceTimersByTime(5000)
  show({ text: 'Tercetak' })
  expect(shown.at(-1)).toBe('Tercetak')
})
