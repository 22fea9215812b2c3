// Runs in the service worker, so that messages arrive while the app is closed. The page reads them
// in `src/platform/push.ts`.

// Anybody can read a locked phone: a notification says what kind of thing happened, but no name, room
// or amount, whatever the message holds.
const texts = {
  kos_ticket: 'Ada kabar tentang gangguan',
  kos_ticket_assigned: 'Ada tugas perbaikan untuk Anda',
  kos_ticket_due: 'Ada gangguan yang lewat target',
  kos_gas: 'Ada laporan bau gas',
  kos_emergency: 'DARURAT di kos',
  kos_proof: 'Ada bukti transfer untuk dicek',
  kos_answer: 'Ada jawaban dari penghuni',
  kos_request: 'Ada permintaan dari penghuni',
  kos_account: 'Ada kabar tentang pengaturan tagihan',
  kos_package: 'Ada kabar tentang paket',
  kos_facility: 'Ada kabar tentang fasilitas bersama',
  kos_guest: 'Ada kabar tentang tamu penghuni',
  kos_guard_task: 'Ada tugas untuk penjaga',
  kos_wali: 'Ada kabar tentang wali penghuni',
  support_reply: 'Tim Dravio membalas laporan Anda',
}
const urgent = ['kos_gas', 'kos_emergency']

self.addEventListener('push', (event) => event.waitUntil(receive(dataOf(event))))

self.addEventListener('notificationclick', (event) => {
  event.notification.close()
  event.waitUntil(open(event.notification.data))
})

self.addEventListener('pushsubscriptionchange', (event) => event.waitUntil(tell({ kind: 'token' })))

/** Some services wrap the message. */
function dataOf(event) {
  try {
    const message = event.data?.json() ?? {}
    return message.data ?? message
  } catch {
    return {}
  }
}

async function receive(data) {
  const pages = await openPages()
  if (pages.some((page) => page.visibilityState === 'visible')) {
    return tell({ kind: 'received', data })
  }
  // Browsers want something to be shown for each message, also one that this version doesn't know.
  return self.registration.showNotification(texts[data.type] ?? 'Ada kabar baru', {
    data,
    icon: 'icon-192.png',
    // The same news again takes the place of the old one, and is heard again.
    tag: JSON.stringify(data),
    renotify: true,
    requireInteraction: urgent.includes(data.type),
  })
}

async function open(data) {
  const [page] = await openPages()
  if (!page) return self.clients.openWindow(`./?push=${encodeURIComponent(JSON.stringify(data))}`)
  page.postMessage({ push: { kind: 'opened', data } })
  await page.focus()
}

async function tell(push) {
  for (const page of await openPages()) page.postMessage({ push })
}

const openPages = () => self.clients.matchAll({ type: 'window', includeUncontrolled: true })
