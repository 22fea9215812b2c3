/*
 * Checks the waiting times of `inTurn` on a fake clock, which also moves `Date.now()`.
 */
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
  // The second message is due 1500 ms after the first, and this step reaches exactly that.
  vi.advanceTimersByTime(500)
  expect(shown).toEqual(['Pembayaran disimpan', 'Printer tidak menjawab'])

  show({ text: 'Printer tidak menjawab' })
  expect(shown).toHaveLength(3) // the same again is told at once
  vi.advanceTimersByTime(5000)
  show({ text: 'Tercetak' })
  expect(shown.at(-1)).toBe('Tercetak')
})

// 101 shows at once and 102 waits for 1500 ms; 103 and 104 each take over that place. 105 is no
// confirmation, so it queues for 3000 ms, and 106 may not replace it and comes at 4500 ms.
test('of confirmations that follow each other faster than they can be read only the last one waits', () => {
  vi.useFakeTimers()
  const shown: string[] = []
  const show = inTurn(({ text }: { text: string; isDone?: boolean }) => shown.push(text))
  for (const room of [101, 102, 103, 104]) show({ text: `Angka ${room} tersimpan`, isDone: true })
  show({ text: 'Angka 105 lebih kecil' })
  show({ text: 'Angka 106 tersimpan', isDone: true })
  vi.advanceTimersByTime(5000)
  expect(shown).toEqual([
    'Angka 101 tersimpan',
    'Angka 104 tersimpan',
    'Angka 105 lebih kecil',
    'Angka 106 tersimpan',
  ])
})
