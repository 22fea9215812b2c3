import { readFileSync } from 'node:fs'
import { runInNewContext } from 'node:vm'
import { expect, test } from 'vitest'

interface Shown {
  title: string
  options: { data: object }
}

/** The service worker on a phone on which these pages are open. */
function worker(...pages: DocumentVisibilityState[]) {
  const listeners: Record<string, (event: object) => void> = {}
  const shown: Shown[] = []
  const told: unknown[] = []
  const opened: string[] = []
  const open = pages.map((visibilityState) => ({
    visibilityState,
    focus: async () => {},
    postMessage: (message: unknown) => told.push(message),
  }))
  const self = {
    addEventListener: (name: string, listener: (event: object) => void) => {
      listeners[name] = listener
    },
    registration: {
      showNotification: async (title: string, options: Shown['options']) =>
        void shown.push({ title, options }),
    },
    clients: {
      matchAll: async () => open,
      openWindow: async (address: string) => void opened.push(address),
    },
  }
  runInNewContext(readFileSync('public/push-worker.js', 'utf8'), { self })
  // The worker hands its unfinished work to `waitUntil`. Awaiting that promise lets a test look at
  // the records only when the work is done.
  const fire = async (name: string, event: object) => {
    let done: unknown
    listeners[name]?.({ ...event, waitUntil: (work: unknown) => (done = work) })
    await done
  }
  return {
    shown,
    told,
    opened,
    push: (text: string) => fire('push', { data: { json: () => JSON.parse(text) } }),
    // Taps the first notification shown, with the data that the worker put in it, so a `push` has
    // to come before.
    tap: () => fire('notificationclick', { notification: { close() {}, ...shown[0]?.options } }),
  }
}

const proof = { type: 'kos_proof', tenant: 'Siti Aminah', amount: 'Rp1.500.000' }

test('a locked phone tells neither names nor amounts', async () => {
  const phone = worker('hidden')
  const notification = { title: 'Siti Aminah', body: 'Transfer Rp1.500.000' }
  await phone.push(JSON.stringify(proof))
  await phone.push(JSON.stringify({ notification, data: proof }))
  await phone.push('{"type":"of a later version"}')
  // This is no JSON, so `json()` throws inside the worker, which still has to show something.
  await phone.push('nothing readable')
  expect(phone.shown.map(({ title }) => title)).toEqual([
    ...['Ada bukti transfer untuk dicek', 'Ada bukti transfer untuk dicek'],
    ...['Ada kabar baru', 'Ada kabar baru'],
  ])
  expect(phone.shown.every(({ options }) => !('body' in options))).toBe(true)
  await phone.tap()
  // Exactly one message: the hidden page hears of the tap, but was told nothing when the four
  // pushes came.
  expect(phone.told).toEqual([{ push: { kind: 'opened', data: proof } }])
})

test('a closed app is started with the message in its address', async () => {
  const phone = worker()
  await phone.push(JSON.stringify(proof))
  await phone.tap()
  // The base lets `URL` also parse an address that is only a path.
  const address = new URL(phone.opened[0]!, 'https://kos.example')
  expect(JSON.parse(address.searchParams.get('push')!)).toEqual(proof)
})

test('who has the app in front gets no notification', async () => {
  // The hidden page comes first, so a worker that looked at the first page alone would fail here.
  const phone = worker('hidden', 'visible')
  await phone.push(JSON.stringify(proof))
  expect(phone.shown).toEqual([])
  expect(phone.told).toContainEqual({ push: { kind: 'received', data: proof } })
})
