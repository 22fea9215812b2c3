import { createSHA256 } from 'hash-wasm'
import type { Network } from '../../platform/network'
import type { PackageFolder } from '../../platform/update'
import { SECOND } from '../../store/periodic-work'
import { AppError } from '../../values/app-error'
import type { UpdateFile } from './update-feed'

const FOLDER = 'updates'
const HEAD_TIMEOUT_MS = 30 * SECOND
const MAX_ATTEMPTS = 5

interface Download {
  network: Network
  packages: PackageFolder
  address: string
  file: UpdateFile
  /** Ends it at once. */
  cancelled: AbortSignal
  onProgress: (received: number) => void
}

export const packagePath = ({ name }: UpdateFile) => `${FOLDER}/${name}`
const partPath = (file: UpdateFile) => `${packagePath(file)}.part`

const downloadError = (text: string) => new AppError('UPDATE_DOWNLOAD', text)

/** Goes on where an earlier try ended. What it leaves is the file that the maker described. */
export async function downloadPackage(download: Download) {
  const { packages, file, cancelled, onProgress } = download
  const path = packagePath(file)
  if (await isFile(packages, path, file)) return onProgress(file.size)
  for (const { name } of await packages.list(FOLDER)) {
    if (name !== `${file.name}.part`) await packages.remove(`${FOLDER}/${name}`)
  }
  await fillPart(download)
  if (!(await isFile(packages, partPath(file), file))) {
    await packages.remove(partPath(file))
    throw new AppError(
      'UPDATE_CHECKSUM',
      'File pembaruan rusak (tidak cocok dengan sidik sha256). File dihapus; silakan unduh ulang.',
    )
  }
  await packages.rename(partPath(file), path)
  // A large file takes a while to check, and "Batal" is still there.
  if (cancelled.aborted) throw cancelledError()
}

async function fillPart(download: Download) {
  const { file, cancelled } = download
  for (let attempts = 0; ; ) {
    if (cancelled.aborted) throw cancelledError()
    const had = await partSize(download)
    if (had === file.size) return
    let problem: unknown
    try {
      await receive(download, had)
    } catch (error) {
      problem = error instanceof AppError ? error.message : error
    }
    if (cancelled.aborted) throw cancelledError()
    const has = await partSize(download)
    if (has === file.size) return
    // A line that breaks again and again still brings the file, as long as something comes.
    attempts = has > had ? 1 : attempts + 1
    if (attempts > MAX_ATTEMPTS) {
      throw downloadError(
        `Unduhan terputus. Periksa koneksi internet lalu tekan "Coba lagi" — unduhan dilanjutkan dari bagian terakhir. (${problem})`,
      )
    }
    await pause(attempts * 2 * SECOND, cancelled)
  }
}

/** A part that is too long is none, and no progress either. */
async function partSize({ packages, file }: Download) {
  const size = (await packages.open(partPath(file)))?.size ?? 0
  if (size <= file.size) return size
  await packages.remove(partPath(file))
  return 0
}

/** One attempt: what comes is kept, however far it gets. */
async function receive(download: Download, had: number) {
  const { packages, file, cancelled, onProgress } = download
  const { status, body } = await ask(download, had)
  if (status !== 200 && status !== 206) {
    await body?.cancel()
    if (status !== 416) throw downloadError(`Server menjawab ${status}`)
    await packages.remove(partPath(file))
    throw downloadError('Ukuran file di server berbeda')
  }
  if (status === 200) await packages.remove(partPath(file))
  let received = status === 206 ? had : 0
  onProgress(received)
  const reader = body?.getReader()
  for (let piece = await reader?.read(); piece?.value; piece = await reader?.read()) {
    if (cancelled.aborted) throw cancelledError()
    await packages.append(partPath(file), piece.value)
    received += piece.value.length
    if (received > file.size) {
      await reader?.cancel()
      throw downloadError('File lebih besar dari seharusnya')
    }
    onProgress(received)
  }
  if (received < file.size) throw downloadError('Koneksi terputus')
}

/** Only the beginning of the answer has a time limit. */
async function ask({ network, address, cancelled }: Download, had: number) {
  const late = new AbortController()
  const timer = setTimeout(
    () => late.abort(downloadError('Server tidak menjawab')),
    HEAD_TIMEOUT_MS,
  )
  try {
    return await network(address, {
      headers: had > 0 ? { range: `bytes=${had}-` } : {},
      signal: AbortSignal.any([cancelled, late.signal]),
      cache: 'no-store',
      credentials: 'omit',
      referrerPolicy: 'no-referrer',
    })
  } finally {
    clearTimeout(timer)
  }
}

async function isFile(packages: PackageFolder, path: string, { size, sha256 }: UpdateFile) {
  const stored = await packages.open(path)
  return stored?.size === size && (await sha256Of(stored)) === sha256
}

/** Piece by piece: a package would not fit into a small phone's memory. */
async function sha256Of(file: Blob) {
  const hash = (await createSHA256()).init()
  const reader = file.stream().getReader()
  for (let piece = await reader.read(); piece.value; piece = await reader.read()) {
    hash.update(piece.value)
  }
  return hash.digest('hex')
}

const cancelledError = () => new AppError('UPDATE_CANCELLED', 'Unduhan dibatalkan.')

/** Ends early when nobody waits any more. */
const pause = (ms: number, cancelled: AbortSignal) =>
  new Promise<void>((resolve) => {
    const end = () => {
      clearTimeout(timer)
      cancelled.removeEventListener('abort', end)
      resolve()
    }
    const timer = setTimeout(end, ms)
    cancelled.addEventListener('abort', end)
  })
