import { readJsonObject } from '../values/json'
import { notAvailable } from './not-available'

/** Texts by name: "type", "ticket_id". */
export type PushData = Record<string, unknown>

export type PushEvent =
  /** The user tapped the notification; it may have started the app. */
  | { kind: 'opened'; data: PushData }
  /** It came while the app was in front, without a notification. */
  | { kind: 'received'; data: PushData }
  /** Messages need a new token from now on. */
  | { kind: 'token' }

export interface Push {
  /** Fails on a phone that gets no messages. */
  start(): Promise<void>
  /** The user decides whether notifications show. */
  requestPermission(): Promise<void>
  /** Where the cloud sends this phone's messages; nothing without permission. */
  token(): Promise<string | undefined>
  /** Waits for the next event. Each is given once, in the order they came. */
  next(): Promise<PushEvent>
}

/** The public half of the key with which the cloud signs its messages. */
const CLOUD_KEY: string | undefined = import.meta.env.VITE_PUSH_KEY

export function browserPush(cloudKey = CLOUD_KEY): Push {
  const events: PushEvent[] = launchEvent()
  let arrived = () => {}

  // `public/push-worker.js` sends them.
  navigator.serviceWorker?.addEventListener('message', ({ data }) => {
    if (!data?.push) return
    events.push(data.push)
    arrived()
  })

  return {
    async start() {
      const worker = await navigator.serviceWorker?.getRegistration()
      if (!cloudKey || !worker?.pushManager)
        throw notAvailable('Notifikasi belum tersedia di sini.')
    },
    async requestPermission() {
      await Notification.requestPermission()
    },
    async token() {
      const worker = await navigator.serviceWorker.getRegistration()
      if (!worker || Notification.permission !== 'granted') return undefined
      const subscription = await worker.pushManager.subscribe({
        userVisibleOnly: true,
        applicationServerKey: cloudKey,
      })
      return JSON.stringify(subscription)
    },
    async next() {
      for (;;) {
        const event = events.shift()
        if (event) return event
        await new Promise<void>((resolve) => {
          arrived = resolve
        })
      }
    },
  }
}

const LAUNCH = 'push'

/** A tapped notification starts the app with its data in the address. */
function launchEvent(): PushEvent[] {
  const address = new URL(location.href)
  const data = address.searchParams.get(LAUNCH)
  if (!data) return []
  address.searchParams.delete(LAUNCH)
  history.replaceState(history.state, '', address)
  return [{ kind: 'opened', data: readJsonObject(data, 'push message') }]
}
