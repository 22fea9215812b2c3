/*
 * Queues events until the app asks for them with `next`, so one that comes early is not lost.
 */
import type { Push, PushData, PushEvent } from '../src/platform/push'

/** A phone that gets messages; a test hands them over in place of the push service. */
export function testPush() {
  const events: PushEvent[] = []
  let arrived = () => {}
  const give = (event: PushEvent) => {
    events.push(event)
    arrived()
  }
  const phone = {
    token: 'token-1' as string | undefined,
    tap: (data: PushData) => give({ kind: 'opened', data }),
    receive: (data: PushData) => give({ kind: 'received', data }),
    // The token changes before the event goes out, so whoever hears of it reads the new one.
    renewToken(token: string) {
      phone.token = token
      give({ kind: 'token' })
    },
  }
  const push: Push = {
    start: async () => {},
    requestPermission: async () => {},
    token: async () => phone.token,
    async next() {
      // Holds one waiter: a second call would replace the first one's `resolve`.
      while (events.length === 0) await new Promise<void>((resolve) => (arrived = resolve))
      return events.shift()!
    },
  }
  return { phone, push }
}
