import { pushKey } from '../values/identity'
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
  /** The user decides whether notifications show. Some browsers ask only right after a tap. */
  requestPermission(): Promise<void>
  /** Where the cloud sends this phone's messages; nothing without permission. */
  token(): Promise<string | undefined>
  /** Waits for the next event. Each is given once, in the order they came. */
  next(): Promise<PushEvent>
}

const isPossible = (cloudKey = pushKey) => Boolean(cloudKey) && 'PushManager' in globalThis

/** Whether the user can still be asked; who has decided is left in peace. */
export const mayAskForNotifications = () => isPossible() && Notification.permission === 'default'

export function browserPush(cloudKey = pushKey): Push {
  const events: PushEvent[] = launchEvent()
  let arrived = () => {}
  const add = (event: PushEvent) => {
    events.push(event)
    arrived()
  }

  // `public/push-worker.js` sends them.
  navigator.serviceWorker?.addEventListener('message', ({ data }) => {
    if (data?.push) add(data.push)
  })

  return {
    async start() {
      if (!isPossible(cloudKey)) throw notAvailable('Notifikasi belum tersedia di sini.')
    },
    async requestPermission() {
      if ((await Notification.requestPermission()) === 'granted') add({ kind: 'token' })
    },
    async token() {
      if (!isPossible(cloudKey) || Notification.permission !== 'granted') return undefined
      const worker = await navigator.serviceWorker.getRegistration()
      return worker && JSON.stringify(await subscribe(worker.pushManager, cloudKey))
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

async function subscribe(manager: PushManager, cloudKey: string | undefined) {
  const options = { userVisibleOnly: true, applicationServerKey: cloudKey }
  try {
    return await manager.subscribe(options)
  } catch (error) {
    // The cloud has another key than when this phone first asked.
    if (!(error instanceof DOMException && error.name === 'InvalidStateError')) throw error
    await (await manager.getSubscription())?.unsubscribe()
    return manager.subscribe(options)
  }
}

const LAUNCH = 'push'

/** A tapped notification starts the app with its data in the address. */
function launchEvent(): PushEvent[] {
  const data = new URL(location.href).searchParams.get(LAUNCH)
  return data ? [{ kind: 'opened', data: readJsonObject(data, 'push message') }] : []
}

/** Until it has been followed it stays there: before the sign-in a new version may load the page anew. */
export function forgetLaunchEvent() {
  const address = new URL(location.href)
  if (!address.searchParams.has(LAUNCH)) return
  address.searchParams.delete(LAUNCH)
  history.replaceState(history.state, '', address)
}
