/*
 * Keeps feeds by channel and packages by file name in memory, and serves both through the two GET
 * routes in calls. publish writes a feed together with a package of 100 zero bytes; what was not
 * stored is refused with 404.
 */
import { createHash } from 'node:crypto'
import { type CloudCall, type CloudCalls, Refusal } from './stand-in'

type Feed = Record<string, unknown>

/** The place where new versions are published, by channel. */
export class Updates {
  readonly #feeds = new Map<string, Feed>()
  readonly #packages = new Map<string, Uint8Array>()
  readonly calls: CloudCalls = {
    'GET /android/kos/:channel/latest.json': ({ params }) => {
      const feed = this.#feeds.get(params.channel as string)
      if (!feed) throw new Refusal(404, 'NOT_FOUND', 'latest.json')
      return new Response(JSON.stringify(feed), {
        headers: { 'content-type': 'application/json; charset=utf-8' },
      })
    },
    'GET /android/kos/:channel/:name': (call) => this.#send(call),
  }

  publish(release: Feed & { version: string }, channel = 'stable') {
    // release is spread last, so its own build or files win over the defaults; kos.apk is stored
    // either way.
    this.#feeds.set(channel, {
      app: 'com.dravio.kos',
      build: 31,
      files: [this.addPackage('kos.apk', new Uint8Array(100))],
      ...release,
    })
  }

  /** What the feed says of it. */
  addPackage(name: string, content: Uint8Array, { abi = 'universal', versionCode = 31 } = {}) {
    this.#packages.set(name, content)
    const sha256 = createHash('sha256').update(content).digest('hex')
    return { abi, name, size: content.length, sha256, versionCode }
  }

  #send({ params, headers }: CloudCall) {
    const content = this.#packages.get(params.name as string)
    if (!content) throw new Refusal(404, 'NOT_FOUND', params.name as string)
    // An open range alone is understood: of 100 bytes, bytes=40- sends the last 60 with 206, and
    // bytes=100- gets 416. Any other header gets the whole.
    const [, from] = /^bytes=(\d+)-$/.exec(headers.get('range') ?? '') ?? []
    if (from === undefined) return new Response(content.slice())
    const isThere = Number(from) < content.length
    return new Response(isThere ? content.slice(Number(from)) : null, {
      status: isThere ? 206 : 416,
    })
  }
}
