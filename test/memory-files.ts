/*
 * Keeps files in a map from full path to bytes and time of writing; folders exist only as prefixes
 * of paths. Contents are copied on the way in and out, so a caller that changes its array later
 * does not change the stored file.
 */
import { appClock } from '../src/db/clock'
import type { Files } from '../src/platform/files'

export function memoryFiles(): Files {
  const files = new Map<string, { content: Uint8Array; modifiedAt: Date }>()
  return {
    read: async (path) => files.get(path)?.content.slice(),
    async open(path) {
      const file = files.get(path)
      return file && new Blob([file.content.slice()])
    },
    async write(path, content) {
      files.set(path, { content: content.slice(), modifiedAt: appClock() })
    },
    async writeInPieces(path, pieces) {
      // Each piece is copied as it arrives, since a generator may reuse one buffer for all of
      // them.
      const content = new Uint8Array(Buffer.concat(Array.from(pieces, (piece) => piece.slice())))
      files.set(path, { content, modifiedAt: appClock() })
    },
    async remove(path) {
      for (const file of files.keys()) {
        // The slash keeps siblings apart: removing `a` takes `a/b` but leaves `ab`.
        if (file === path || file.startsWith(`${path}/`)) files.delete(file)
      }
    },
    async list(folder) {
      return [...files].flatMap(([path, { content, modifiedAt }]) => {
        const cut = path.lastIndexOf('/')
        if (path.slice(0, cut) !== folder) return []
        return { name: path.slice(cut + 1), size: content.length, modifiedAt }
      })
    },
  }
}
