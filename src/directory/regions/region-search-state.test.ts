/*
 * Drives the search state under fake timers against a source whose answers the test releases by
 * hand, so the wait and the order of answers are exact. Another country goes through the 400 ms
 * timer before its question, while Indonesia is asked at once. Each case then reads the labels and
 * flags that a field would show.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { AppError } from '../../values/app-error'
import type { RegionPick } from './region-pick'
import { RegionSearchState } from './region-search-state'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

/** Answers when the test says so. */
function searchIn(country: string) {
  // In the order of asking, so a test can answer the second question before the first.
  const asked: {
    text: string
    answer: (...labels: string[]) => Promise<void>
    fail: () => void
  }[] = []
  const search = (text: string) =>
    new Promise<RegionPick[]>((resolve, reject) => {
      asked.push({
        text,
        async answer(...labels) {
          resolve(labels.map((label) => ({ label })))
          // Zero milliseconds, but awaiting it lets the promise callbacks run, so the state has
          // already taken the answer.
          await vi.advanceTimersByTimeAsync(0)
        },
        fail: () => reject(new AppError('OFFLINE', 'Tidak ada internet')),
      })
    })
  // Loading never ends here, so only a search that succeeds can tell the state that the regions
  // are there.
  const state = new RegionSearchState({ load: () => new Promise(() => {}), search }, country)
  const shown = () => state.current.hits.map(({ label }) => label)
  return { state, asked, shown }
}

test('the cloud is asked once nobody types any more, and only the newest answer counts', async () => {
  const { state, asked, shown } = searchIn('MY')
  for (const text of ['k', 'ku', 'kua']) state.onQueryChanged(text)
  vi.advanceTimersByTime(399)
  expect(asked).toEqual([])
  vi.advanceTimersByTime(1)
  state.onQueryChanged('kual')
  vi.advanceTimersByTime(400)
  expect(asked.map(({ text }) => text)).toEqual(['kua', 'kual'])
  await asked[1]!.answer('Kuala Lumpur')
  // "kual" has made this question outdated, so "Kuantan" must not replace "Kuala Lumpur".
  await asked[0]!.answer('Kuantan')
  expect(shown()).toEqual(['Kuala Lumpur'])
  expect(state.current.busy).toBe(false)
})

test.each([
  ['emptied', (state: RegionSearchState) => state.onQueryChanged('')],
  ['chosen from', (state: RegionSearchState) => state.pick()],
])('a late answer does not fill a list that was %s', async (_, moveOn) => {
  const { state, asked, shown } = searchIn('MY')
  state.onQueryChanged('kuala')
  vi.advanceTimersByTime(400)
  moveOn(state)
  await asked[0]!.answer('Kuala Lumpur')
  expect(shown()).toEqual([])
  expect(state.current).toMatchObject({ text: '', busy: false })
})

test('a failed search says so and can be repeated', async () => {
  const { state, asked, shown } = searchIn('ID')
  state.onQueryChanged('bandung')
  expect(state.current.message).toBe('Data wilayah sedang dimuat…')
  asked[0]!.fail()
  await vi.advanceTimersByTimeAsync(0)
  expect(state.current).toMatchObject({ failed: true, message: 'Tidak ada internet' })
  state.retry()
  await asked[1]!.answer('Kota Bandung')
  expect(shown()).toEqual(['Kota Bandung'])
  expect(state.current).toMatchObject({ failed: false, message: undefined })
})
