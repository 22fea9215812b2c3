// Runs in the service worker, so that messages arrive while the app is closed. The page reads them
// in `src/platform/push.ts`.

self.addEventListener('push', (event) => event.waitUntil(receive(event.data?.json() ?? {})))

self.addEventListener('notificationclick', (event) => {
  event.notification.close()
  event.waitUntil(open(event.notification.data))
})

self.addEventListener('pushsubscriptionchange', (event) => event.waitUntil(tell({ kind: 'token' })))

async function receive({ notification = {}, data = {} }) {
  const pages = await openPages()
  if (pages.some((page) => page.visibilityState === 'visible')) {
    return tell({ kind: 'received', data })
  }
  const { title = 'Dravio Kos', body } = notification
  return self.registration.showNotification(title, { body, data, icon: 'icon-192.png' })
}

async function open(data) {
  const [page] = await openPages()
  if (!page) return self.clients.openWindow(`./?push=${encodeURIComponent(JSON.stringify(data))}`)
  await page.focus()
  page.postMessage({ push: { kind: 'opened', data } })
}

async function tell(push) {
  for (const page of await openPages()) page.postMessage({ push })
}

const openPages = () => self.clients.matchAll({ type: 'window', includeUncontrolled: true })
