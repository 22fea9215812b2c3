/*
 * Fetches the newest release of a channel, holds it to strict rules and works out what follows
 * from it: file addresses, the order of versions and the package for a phone. `fetchUpdateFeed`
 * builds the address, asks past the caches, decodes the bytes and passes the text to
 * `parseUpdateFeed`, which throws an `AppError` at the first broken rule. Stored feeds go through
 * the same parser, so what it returns must be accepted again as its input. The one piece of shared
 * state is `lastAsked`.
 */
import { appClock } from '../../db/clock'
import type { Network } from '../../platform/network'
import { AppError } from '../../values/app-error'
import { appIdentity } from '../../values/identity'
import { isObject, isText } from '../../values/json'

export type UpdateChannel = 'stable' | 'beta'

/** The newest release of a channel, as the maker publishes it. */
export interface UpdateFeed {
  app: string
  version: string
  build: number
  /** The oldest version that may still be used; empty: every one. */
  minVersion: string
  /**
   * Not checked for being a date; text that is none is shown as nothing.
   */
  releaseDate: string | null
  notes: string
  /** Of the certificate: 64 lower-case hexadecimal digits. */
  signerSha256?: string
  /**
   * Holds at least one file once parsed.
   */
  files: UpdateFile[]
}

export interface UpdateFile {
  /** The kind of processor it is for, or "universal". */
  abi: string
  name: string
  size: number
  /**
   * Must come in lower case: unlike the signer's digest it is not rewritten, and capitals are
   * refused.
   */
  sha256: string
  versionCode: number
}

const versionForm = /^\d+(\.\d+){0,3}([-+][0-9A-Za-z.-]+)?$/
/**
 * No slash and no point at the start, so a name stays one plain file name and cannot lead to
 * another folder.
 */
const fileForm = /^(?!\.)[A-Za-z0-9._-]+\.apk$/
const digestForm = /^[0-9a-f]{64}$/
const TIMEOUT_MS = 20_000

export const isChannel = (value: unknown): value is UpdateChannel =>
  value === 'stable' || value === 'beta'

export function feedUrlFor(base: string, channel: string) {
  if (!isChannel(channel)) {
    throw new AppError('UPDATE_CHANNEL', `Kanal pembaruan tidak dikenal: ${channel}`)
  }
  // Without the slash at the end, resolving `stable/latest.json` against `/android/kos` would
  // replace `kos` instead of going below it.
  const folder = base.endsWith('/') ? base : `${base}/`
  // `canParse` has to come first: `new URL` throws a TypeError for text that is no address, and
  // callers would not get the AppError.
  if (!URL.canParse(folder) || !isSafe(new URL(folder))) {
    throw new AppError('UPDATE_URL', 'Alamat pembaruan harus https://')
  }
  return new URL(`${channel}/latest.json`, folder).href
}

const isSafe = ({ protocol, hostname }: URL) =>
  protocol === 'https:' ||
  (protocol === 'http:' && (hostname === 'localhost' || hostname === '127.0.0.1'))

/**
 * Resolved against the feed's address, the name takes the place of `latest.json`, so the package
 * lies beside its feed and the same checks of channel and address apply.
 */
export const fileUrlFor = (base: string, channel: string, file: UpdateFile) =>
  new URL(encodeURIComponent(file.name), feedUrlFor(base, channel)).href

/**
 * Shared by all requests of the running app. Two requests at clock time 1000 ask with 1000 and
 * 1001, and after the clock is set back the number still goes up.
 */
let lastAsked = 0

export async function fetchUpdateFeed(network: Network, base: string, channel: string) {
  const url = new URL(feedUrlFor(base, channel))
  // Never the same twice, so that no cache on the way has an answer.
  lastAsked = Math.max(appClock().getTime(), lastAsked + 1)
  url.search = `?t=${lastAsked}`
  const { status, text } = await ask(network, url.href)
  // Has its own code, so that callers can tell a channel without a release from a server that
  // failed.
  if (status === 404) {
    throw new AppError('UPDATE_NO_RELEASE', 'Belum ada versi yang diterbitkan di kanal ini.')
  }
  if (status !== 200) {
    throw new AppError('UPDATE_OFFLINE', `Server pembaruan menjawab ${status}. Coba lagi nanti.`)
  }
  return parseUpdateFeed(text, appIdentity.packageId)
}

/**
 * A broken connection, a timeout and an unknown charset all end as `UPDATE_OFFLINE`. An HTTP error
 * status does not throw here; the caller judges it.
 */
async function ask(network: Network, url: string) {
  try {
    const response = await network(url, {
      signal: AbortSignal.timeout(TIMEOUT_MS),
      // Sends "Cache-Control: no-cache" without asking the server first whether it may.
      cache: 'no-store',
      credentials: 'omit',
      referrerPolicy: 'no-referrer',
    })
    // The body is read inside the `try`, so the time limit and the error text cover it as well as
    // the headers.
    return { status: response.status, text: decode(response, await response.arrayBuffer()) }
  } catch (error) {
    throw new AppError(
      'UPDATE_OFFLINE',
      `Tidak bisa memeriksa pembaruan. Periksa koneksi internet lalu coba lagi. (${error instanceof Error ? error.message : error})`,
    )
  }
}

function decode(response: Response, bytes: ArrayBuffer) {
  const type = response.headers.get('content-type') ?? ''
  // Takes the name with or without a quote before it: both `charset=utf-8` and `charset="utf-8"`
  // give utf-8. A name that `TextDecoder` does not know makes it throw, which `ask` turns into its
  // own error.
  const charset = /charset="?([\w-]+)/i.exec(type)?.[1] ?? 'latin1'
  return new TextDecoder(charset).decode(bytes)
}

/**
 * Builds a new object from the checked fields, so unknown fields of the text are dropped. Missing
 * values get one fixed form, such as '' for `minVersion`, and that form passes the same checks
 * when a stored feed is read back.
 */
export function parseUpdateFeed(text: string, packageId: string): UpdateFeed {
  const feed = readJson(text)
  check(isObject(feed), 'bukan objek')
  check(feed.app === packageId, `bukan untuk aplikasi ini (${feed.app})`)
  check(isVersion(feed.version), 'versi')
  check(isCount(feed.build), 'nomor build')
  const minVersion = feed.minVersion ?? ''
  check(minVersion === '' || isVersion(minVersion), 'versi minimum')
  // Fingerprints are often written as AB:CD:…, so colons and capitals are evened out first.
  // Another type stays as it is: the check lets undefined and null through and refuses the rest.
  // Without a signer the result has no such key.
  const signer = isText(feed.signerSha256)
    ? feed.signerSha256.toLowerCase().replaceAll(':', '')
    : feed.signerSha256
  check(signer === undefined || signer === null || isDigest(signer), 'sidik penanda tangan')
  check(Array.isArray(feed.files) && feed.files.length > 0, 'daftar file kosong')
  return {
    app: packageId,
    version: feed.version,
    build: feed.build,
    minVersion,
    files: feed.files.map(readFile),
    notes: notesOf(feed.notes),
    releaseDate: isText(feed.releaseDate) ? feed.releaseDate : null,
    ...(signer && { signerSha256: signer }),
  }
}

function readFile(file: unknown): UpdateFile {
  check(isObject(file), 'file')
  const { name, size, sha256, versionCode } = file
  check(isText(name) && fileForm.test(name), 'nama file')
  check(isCount(size), 'ukuran file')
  check(isDigest(sha256), 'sha256')
  check(isCount(versionCode), 'versionCode')
  // A file that names no processor is taken as one for all of them.
  const abi = file.abi ?? 'universal'
  check(typeof abi === 'string', 'abi')
  return { abi, name, size, sha256, versionCode }
}

/**
 * After a call TypeScript treats the condition as true, which gives the fields their types in the
 * returned objects. A field used without its check would not compile there.
 */
function check(isRight: boolean, reason: string): asserts isRight {
  if (!isRight) {
    throw new AppError('UPDATE_FEED_INVALID', `Info pembaruan tidak valid: ${reason}`)
  }
}

const isVersion = (value: unknown): value is string => isText(value) && versionForm.test(value)
const isDigest = (value: unknown): value is string => isText(value) && digestForm.test(value)
/**
 * `Number.isSafeInteger` converts nothing, so '31' is refused, as are 1.5, 0 and numbers too large
 * to be exact.
 */
const isCount = (value: unknown): value is number =>
  Number.isSafeInteger(value) && Number(value) > 0

/** Texts or numbers. */
const jsonValue = /"(?:[^"\\]|\\.)*"|-?\d+(?:\.\d+)?(?:[eE][+-]?\d+)?/g

/**
 * Numbers with a point or an exponent are replaced by `false` before the real parse, so
 * `"build":31.0` becomes `"build":false` and fails as a count. The pattern matches whole strings
 * too and hands them back unchanged; otherwise a "12.0" inside the notes would be spoiled.
 */
function readJson(text: string): unknown {
  try {
    JSON.parse(text) // what is no JSON could keep the search below busy for minutes
    // A whole number stands there without a point: once read, 12.0 would pass for 12.
    return JSON.parse(
      text.replace(jsonValue, (value) => (/^"|^-?\d+$/.test(value) ? value : 'false')),
    )
  } catch {
    check(false, 'bukan JSON')
  }
}

/**
 * A list of lines becomes one text, and that text is accepted when the stored feed is read again.
 * What is no text is left out, not refused, since notes are merely shown.
 */
function notesOf(notes: unknown) {
  if (Array.isArray(notes)) return notes.filter((note) => typeof note === 'string').join('\n')
  return typeof notes === 'string' ? notes : ''
}

/** "v1.2.3-beta" → 1, 2, 3 */
export const versionParts = (version: string) =>
  version
    .trim()
    .replace(/^v/i, '')
    .replace(/[-+ ].*$/s, '')
    .split('.')
    .map((part) => Number(/^\d+/.exec(part)?.[0] ?? 0))

/** 1 when the first is newer, -1 when it is older. */
export function compareVersions(one: string, other: string): -1 | 0 | 1 {
  // The shorter version is filled up with zeros: 1.2 equals 1.2.0. Parts are compared as numbers,
  // so 1.10 is newer than 1.9, which a comparison of texts would turn round.
  const [a, b] = [versionParts(one), versionParts(other)]
  for (let at = 0; at < Math.max(a.length, b.length); at += 1) {
    const difference = (a[at] ?? 0) - (b[at] ?? 0)
    if (difference !== 0) return difference > 0 ? 1 : -1
  }
  return 0
}

/** For a phone that runs these kinds of packages, preferred first. */
export function pickUpdateFile({ files }: UpdateFeed, abis: string[]) {
  // The outer loop runs over the phone's kinds, so its preference decides and not the order in the
  // feed. "universal" comes last, and with no match the result is undefined.
  for (const abi of [...abis, 'universal']) {
    const file = files.find((one) => one.abi === abi)
    if (file) return file
  }
}
