import { createHash } from 'node:crypto'
import { readdir, readFile } from 'node:fs/promises'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { extname, join } from 'node:path'

const types: Record<string, string> = {
  '.html': 'text/html',
  '.js': 'text/javascript',
  '.css': 'text/css',
  '.svg': 'image/svg+xml',
  '.wasm': 'application/wasm',
  '.json': 'application/json',
}

/**
 * The built app at an address of its own, which from `publish` on has a later version: the same one
 * with another number, whose files have other names, as after every build.
 */
export async function serveTwoVersions(version: string, laterVersion: string) {
  const built = await readBuilt()
  let isPublished = false
  let isStartPageOld = false
  let isWorkerDeaf = false
  const contentOf = (path: string, isLater: boolean): Buffer | string => {
    const file = built.get(path) as Buffer
    if (!/\.(html|js|css)$/.test(path)) return file
    const text = file.toString()
    // To keep hundreds of files on the phone would take most of the test's time.
    const short = path === '/sw.js' ? text.replace(/{[^{}]*"url":"assets[^}]+},?/g, '') : text
    if (!isLater) return short
    return (isWorkerDeaf ? short.replace('SKIP_WAITING', 'NOTHING') : short)
      .replaceAll('assets/', 'later/')
      .replaceAll(version, laterVersion)
      .replaceAll('"revision":"', '"revision":"later-')
      .replace(/sha256-[^"]+("[^}]+"url":"([^"]+)")/g, (_, after, url) => {
        const digest = createHash('sha256')
          .update(contentOf(`/${url}`, true))
          .digest('base64')
        return `sha256-${digest}${after}`
      })
  }
  const server = createServer(({ url = '/' }, response) => {
    const { pathname } = new URL(url, 'http://localhost')
    const isLater = pathname.startsWith('/later/') || (isPublished && !/^.assets/.test(pathname))
    const name = pathname.replace('/later/', '/assets/')
    const path = built.has(name) ? name : '/index.html'
    const isOld = isStartPageOld && path === '/index.html'
    response.setHeader('content-type', types[extname(path)] ?? 'application/octet-stream')
    response.setHeader('cache-control', 'no-cache')
    response.end(contentOf(path, isLater && !isOld))
  })
  await new Promise<void>((resolve) => server.listen(0, resolve))
  return {
    address: `http://localhost:${(server.address() as AddressInfo).port}`,
    /** Half done, the last version's start page is still there; a deaf one never takes over when asked. */
    publish({ isHalfDone = false, isDeaf = false } = {}) {
      isPublished = true
      isStartPageOld = isHalfDone
      isWorkerDeaf = isDeaf
    },
    close: () => server.close(),
  }
}

async function readBuilt() {
  const entries = await readdir('dist', { recursive: true, withFileTypes: true })
  const files = entries.filter((entry) => entry.isFile())
  return new Map(
    await Promise.all(
      files.map(async ({ parentPath, name }) => {
        const path = join(parentPath, name)
        return [path.slice('dist'.length), await readFile(path)] as const
      }),
    ),
  )
}
