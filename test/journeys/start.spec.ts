/*
 * These journeys open the app under trouble: without a network, before its core has started, in
 * two tabs, and with storage that is cut short, gone or full. Most begin with createStore, or go
 * straight to the page where no store may exist yet. Then one thing is disturbed, such as the
 * network, the worker or the files in the browser, and the text on the screen is checked. Routes,
 * scripts and quotas have to be in place before the goto that should meet them.
 */
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { expect } from '@playwright/test'
import { createStore, openFromHome, typePin } from './people'
import { offlineTest, test } from './thumb'

offlineTest(
  'an owner creates the store and comes back without a network',
  async ({ page, context }) => {
    await createStore(page)
    // The network may only go once a service worker controls the page. Before that, the reload
    // below would have nobody to answer it.
    await page.waitForFunction(() => navigator.serviceWorker.controller)
    await context.setOffline(true)
    await openFromHome(page, 'settings-types')
    await expect(page.getByTestId('types-add')).toBeVisible()
    await page.reload()
    await page.getByText('Sari Dewi').click()
    // The wrong PIN comes first, so that its message is on the screen and the right PIN has
    // something to clear away.
    await typePin(page, '9999')
    await expect(page.getByText('Username atau PIN salah')).toBeVisible()
    await typePin(page, '1234')
    await expect(page.getByRole('heading', { name: 'Kos Melati' })).toBeVisible()
    // What was put right is not held against anybody on the next page.
    await expect(page.getByText('Username atau PIN salah')).toBeHidden({ timeout: 1000 })
  },
)

test('on the first day a page may still need the internet, and the app stays open without', async ({
  page,
  context,
}) => {
  await createStore(page)
  await context.setOffline(true)
  await openFromHome(page, 'home-new-lease')
  const again = page.getByRole('button', { name: 'Coba lagi' })
  // This press is made while still offline and has to lead to the message. The same button is
  // pressed again once the network is back.
  await again.click()
  await expect(page.getByText('belum tersambung ke internet')).toBeVisible()
  await context.setOffline(false)
  await again.click()
  await expect(page.getByText('Siapa yang bertugas?')).toBeVisible()
})

test('who opens the app finds the names before the core has started', async ({ page }) => {
  await createStore(page)
  await page.goto('/')
  await expect(page.getByTestId('login-sari')).toBeVisible()
  await page.evaluate(() => {
    const people = JSON.parse(localStorage.people)
    // Puts a name that the database does not know at the front of the stored list. If it shows up,
    // the names came from localStorage and not from the core.
    localStorage.people = JSON.stringify([{ id: 'x', name: 'Agus', username: 'agus' }, ...people])
  })
  // An init script runs at each later navigation, ahead of the page's own scripts. Both visits
  // below therefore start with a silent worker, and each needs its own startCore().
  await page.addInitScript(() => {
    const { postMessage } = Worker.prototype
    const held: (() => void)[] = []
    Worker.prototype.postMessage = function (...message: unknown[]) {
      // Keeps the worker and the arguments together, so that the message can later be sent
      // unchanged to the same worker.
      held.push(() => postMessage.apply(this, message as never))
    }
    Object.assign(window, {
      startCore() {
        // The real method returns before the held messages go out in their old order. From then on
        // new messages are no longer held.
        Worker.prototype.postMessage = postMessage
        for (const send of held) send()
      },
    })
  })
  await page.goto('/')
  const sari = page.getByTestId('login-sari')
  await expect(page.getByTestId('login-agus')).toBeVisible()
  const place = await sari.boundingBox()
  await page.evaluate('startCore()')
  // Who has left since is gone, and nobody else has moved.
  await expect(page.getByTestId('login-agus')).toBeHidden()
  // The name that vanished stood first in the list, yet the one after it must keep exactly its old
  // box, or a finger could land on the wrong person.
  expect(await sari.boundingBox()).toEqual(place)
  await page.goto('/')
  // Now the name is tapped and the PIN typed while the core is still held back. Both must take
  // effect once it starts.
  await sari.click()
  await typePin(page, '1234')
  await page.evaluate('startCore()')
  await expect(page.getByRole('heading', { name: 'Kos Melati' })).toBeVisible()
})

offlineTest(
  'a new phone on a line that breaks gets ready by itself, and then needs no network',
  async ({ page, baseURL }) => {
    let kept = 0
    let brokenUntil = 0
    const line = createServer(async ({ url, headers, socket }, response) => {
      // The page's own files come first.
      if (headers.referer?.endsWith('/sw.js') && ++kept === 50) brokenUntil = Date.now() + 1000
      if (Date.now() < brokenUntil) return socket.destroy()
      const answer = await fetch(baseURL + url!)
      // Only the type is handed on. fetch has already unpacked the body, so an encoding or length
      // header copied from the answer could be wrong.
      response.setHeader('content-type', answer.headers.get('content-type') ?? '')
      response.end(new Uint8Array(await answer.arrayBuffer()))
    })
    // Port 0 lets the system pick a free one, which address() tells afterwards.
    await new Promise<void>((resolve) => line.listen(0, resolve))
    try {
      await page.goto(`http://localhost:${(line.address() as AddressInfo).port}`)
      await page.waitForFunction(() => navigator.serviceWorker.controller)
      // Proves that the line did break. With fewer than 50 requests the test would otherwise pass
      // without having tried anything.
      expect(brokenUntil).toBeGreaterThan(0)
    } finally {
      line.close()
      // close() only refuses new connections. Those still open are ended here, so the reload below
      // finds no server at all.
      line.closeAllConnections()
    }
    await page.reload()
    await expect(page.getByRole('link', { name: 'Buat toko baru' })).toBeVisible()
  },
)

test('a second tab says so and can take over', async ({ page, context }) => {
  await createStore(page)
  const second = await context.newPage()
  await second.goto('/')
  await expect(second.getByText('terbuka di tab lain')).toBeVisible()
  await second.getByTestId('take-over').click()
  await expect(second.getByText('Siapa yang bertugas?')).toBeVisible()
  await expect(page.getByText('terbuka di tab lain')).toBeVisible()
  await page.evaluate(() => {
    // Watches for the owner's name appearing even for a moment, which a look at the end would
    // miss. The id stays on the body after the text has gone.
    new MutationObserver(() => {
      if (document.body.textContent.includes('Sari Dewi · ')) document.body.id = 'shown-to-anybody'
    }).observe(document.body, { childList: true, subtree: true })
  })
  await second.close()
  await expect(page.getByText('Siapa yang bertugas?')).toBeVisible()
  await expect(page.locator('#shown-to-anybody')).toHaveCount(0)
})

test('a very first start that was cut short does not keep the app closed', async ({ page }) => {
  // A plain file of the same origin gives access to its storage without starting the app.
  await page.goto('/icon.svg')
  await page.evaluate(async () => {
    let folder = await navigator.storage.getDirectory()
    for (const name of ['.opfs-sahpool', '.opaque']) {
      // Each folder becomes the parent of the next, so the result is .opfs-sahpool/.opaque with a
      // single file inside.
      folder = await folder.getDirectoryHandle(name, { create: true })
    }
    await folder.getFileHandle('the-only-one', { create: true })
  })
  await page.goto('/')
  await expect(page.getByRole('link', { name: 'Buat toko baru' })).toBeVisible()
})

test('a database that can not be opened is told, never a blank page', async ({ page }) => {
  await page.route('**/*.wasm', (route) => route.abort())
  await page.goto('/')
  await expect(page.getByText('Aplikasi tidak bisa dibuka')).toBeVisible({ timeout: 20_000 })
  await expect(page.getByTestId('technical-detail')).toContainText('Dravio Kos 0.3.0')
})

test('a core that ended and a store that is gone are told', async ({ page }) => {
  await createStore(page)
  // The worker closes itself during the call, so a rejection of that call is expected and ignored.
  await page
    .workers()[0]
    ?.evaluate(() => self.close())
    .catch(() => {})
  await expect(page.getByText('Aplikasi terhenti')).toBeVisible()
  await page.evaluate(async () => {
    const storage = await navigator.storage.getDirectory()
    // Comes after the end of the core, because files that a worker still holds open can make the
    // removal fail.
    await storage.removeEntry('.opfs-sahpool', { recursive: true })
  })
  await page.getByRole('button', { name: 'Muat ulang' }).click()
  await expect(page.getByText('Data kos tidak ditemukan')).toBeVisible()
  await page.getByTestId('lost-go-on').click()
  await expect(page.getByRole('link', { name: 'Buat toko baru' })).toBeVisible()
})

test('a full phone is told at once', async ({ page, context, baseURL }) => {
  await page.goto('/icon.svg')
  const session = await context.newCDPSession(page)
  // Leaves the origin one byte of storage, before the app is opened for the first time.
  await session.send('Storage.overrideQuotaForOrigin', { origin: baseURL as string, quotaSize: 1 })
  await page.goto('/')
  await expect(page.getByText('Penyimpanan HP penuh')).toBeVisible({ timeout: 8000 })
})
