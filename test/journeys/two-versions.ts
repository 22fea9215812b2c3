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
  const textOf = (path: string, isLater: boolean) => {
    const text = (built.get(path) as Buffer).toString()
    // To keep hundreds of files on the phone would take most of the test's time.
    const short = path === '/sw.js' ? text.replace(/{url:"assets[^}]+},?/g, '') : text
    if (!isLater) return short
    return short
      .replaceAll('assets/', 'later/')
      .replaceAll(version, laterVersion)
      .replaceAll('revision:"', 'revision:"later-')
  }
  const server = createServer(({ url = '/' }, response) => {
    const { pathname } = new URL(url, 'http://localhost')
    const isLater = pathname.startsWith('/later/') || (isPublished && !/^.assets/.test(pathname))
    const name = pathname.replace('/later/', '/assets/')
    const path = built.has(name) ? name : '/index.html'
    response.setHeader('content-type', types[extname(path)] ?? 'application/octet-stream')
    response.setHeader('cache-control', 'no-cache')
    response.end(/\.(html|js|css)$/.test(path) ? textOf(path, isLater) : built.get(path))
  })
  await new Promise<void>((resolve) => server.listen(0, resolve))
  return {
    address: `http://localhost:${(server.address() as AddressInfo).port}`,
    publish() {
      isPublished = true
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
