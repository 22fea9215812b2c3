import { clientsClaim } from 'workbox-core'
import { ExpirationPlugin } from 'workbox-expiration'
import { cleanupOutdatedCaches, PrecacheController, PrecacheRoute } from 'workbox-precaching'
import { NavigationRoute, registerRoute } from 'workbox-routing'
import { CacheFirst } from 'workbox-strategies'

/** What pages don't have. */
declare const self: Window & {
  /** All files of this version, written in when it is built. */
  __WB_MANIFEST: Parameters<PrecacheController['addToCacheList']>[0]
  importScripts(address: string): void
  skipWaiting(): void
}

interface WorkEvent extends Event {
  waitUntil(work: Promise<unknown>): void
}

self.importScripts('push-worker.js')

// One after the other, the hundreds of files of a new phone would each wait for the network's answer.
const AT_ONCE = 12

const files = new PrecacheController()
files.addToCacheList(self.__WB_MANIFEST)

self.addEventListener('install', (event) => {
  const left = files.getURLsToCacheKeys().entries()
  const keep = (url: string, cacheKey: string, cache: RequestCache) => {
    const integrity = files.getIntegrityForCacheKey(cacheKey)
    const request = new Request(url, { integrity, cache, credentials: 'same-origin' })
    // What the cache holds is not fetched again.
    return Promise.all(files.strategy.handleAll({ request, event, params: { cacheKey } }))
  }
  const keepFiles = async () => {
    for (const [url, cacheKey] of left) {
      // Where the name stays the same in each version, the browser may know an older file.
      const known = url === cacheKey ? 'default' : 'reload'
      // A wrong answer that the browser keeps would spoil every further try.
      await keep(url, cacheKey, known).catch(() => keep(url, cacheKey, 'reload'))
    }
  }
  const keepAll = async () => {
    // Where one fails the others go on: what they bring is there at the next try.
    const ends = await Promise.allSettled(Array.from({ length: AT_ONCE }, keepFiles))
    const failure = ends.find((end) => end.status === 'rejected')
    if (failure) throw failure.reason
  }
  ;(event as WorkEvent).waitUntil(keepAll())
})
self.addEventListener('activate', (event) => void files.activate(event))
cleanupOutdatedCaches()
// What loads late has to open offline on a phone's first day, too.
clientsClaim()

registerRoute(new PrecacheRoute(files))
registerRoute(new NavigationRoute(files.createHandlerBoundToURL('index.html')))
// Most phones read codes by themselves; the others keep this large file when they first need it.
registerRoute(
  /\/zxing_reader[^/]*\.wasm$/,
  new CacheFirst({ cacheName: 'code-reader', plugins: [new ExpirationPlugin({ maxEntries: 1 })] }),
)

// A new version waits until the app is closed or lets it in.
self.addEventListener('message', ({ data }) => {
  if (data?.type === 'SKIP_WAITING') self.skipWaiting()
})
