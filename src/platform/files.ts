export interface FileInfo {
  name: string
  size: number
  modifiedAt: Date
}

/** The app's own files, by path: "kos_photos/<id>.jpg". */
export interface Files {
  /** Nothing when there is no such file. */
  read(path: string): Promise<Uint8Array | undefined>
  /** A large file, of which only what is needed is read. */
  open(path: string): Promise<Blob | undefined>
  /** The file is there whole or, after a failure, as it was before. */
  write(path: string, content: Uint8Array): Promise<void>
  /** Like `write`, for a file that is too large to be in memory at once; a piece is used at once. */
  writeInPieces(path: string, pieces: Iterable<Uint8Array>): Promise<void>
  /** A file, or a folder with all that is in it. A missing one is fine. */
  remove(path: string): Promise<void>
  /** The files directly in a folder; none when it does not exist. */
  list(folder: string): Promise<FileInfo[]>
}

/** What a file can do in a worker beyond the types for pages. */
interface StoredFile extends FileSystemFileHandle {
  createSyncAccessHandle(): Promise<{
    write(content: Uint8Array, options: { at: number }): number
    flush(): void
    close(): void
  }>
  move(folder: FileSystemDirectoryHandle, name: string): Promise<void>
}

/**
 * Files on the phone's own storage, in a folder apart from the databases. For workers; each needs a
 * folder of its own for what it is still writing.
 */
export async function browserFiles(draftFolder: string): Promise<Files> {
  const storage = await navigator.storage.getDirectory()
  const root = await storage.getDirectoryHandle('files', { create: true })
  // Whatever was being written when the app last ended is of no use.
  await storage.removeEntry(draftFolder, { recursive: true }).catch(ifMissing)
  const drafts = await storage.getDirectoryHandle(draftFolder, { create: true })

  async function folderAt(names: string[], create = false) {
    let folder = root
    for (const name of names) folder = await folder.getDirectoryHandle(name, { create })
    return folder
  }

  async function open(path: string) {
    const [names, name] = split(path)
    const file = await folderAt(names)
      .then((folder) => folder.getFileHandle(name))
      .catch(ifMissing)
    return file?.getFile()
  }

  async function write(path: string, pieces: Iterable<Uint8Array>) {
    const [names, name] = split(path)
    const folder = await folderAt(names, true)
    const draft = (await drafts.getFileHandle(crypto.randomUUID(), {
      create: true,
    })) as StoredFile
    try {
      const access = await draft.createSyncAccessHandle()
      try {
        let at = 0
        for (const piece of pieces) {
          if (access.write(piece, { at }) < piece.length) throw new Error(`${path} was cut short`)
          at += piece.length
        }
        access.flush()
      } finally {
        access.close()
      }
      await draft.move(folder, name)
    } catch (error) {
      await drafts.removeEntry(draft.name).catch(ifMissing)
      throw error
    }
  }

  return {
    open,
    async read(path) {
      const file = await open(path)
      return file && new Uint8Array(await file.arrayBuffer())
    },
    write: (path, content) => write(path, [content]),
    writeInPieces: write,
    async remove(path) {
      const [names, name] = split(path)
      await folderAt(names)
        .then((folder) => folder.removeEntry(name, { recursive: true }))
        .catch(ifMissing)
    },
    async list(path) {
      const folder = await folderAt(path.split('/')).catch(ifMissing)
      const files: FileInfo[] = []
      for await (const entry of folder?.values() ?? []) {
        if (entry.kind !== 'file') continue
        const { name, size, lastModified } = await (entry as FileSystemFileHandle).getFile()
        files.push({ name, size, modifiedAt: new Date(lastModified) })
      }
      return files
    },
  }
}

function split(path: string): [folders: string[], name: string] {
  const names = path.split('/')
  return [names, names.pop() ?? '']
}

function ifMissing(error: unknown): undefined {
  if (!(error instanceof DOMException && error.name === 'NotFoundError')) throw error
}
