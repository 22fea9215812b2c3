/*
 * Tests how a release feed is addressed, fetched, read and used to pick a package, with no real
 * server. One valid feed and one valid file are the base, and a case changes just the field it is
 * about, so a refusal points to that field. `parse` sends the changed object through JSON text,
 * because the parser takes text.
 */
import { expect, test } from 'vitest'
import {
  compareVersions,
  feedUrlFor,
  fetchUpdateFeed,
  fileUrlFor,
  parseUpdateFeed,
  pickUpdateFile,
  type UpdateFile,
  versionParts,
} from './update-feed'

/**
 * Two characters 32 times make the 64 that a digest must have.
 */
const digest = 'ab'.repeat(32)
const file = { abi: 'arm64-v8a', name: 'kos-0.3.1.apk', size: 9, sha256: digest, versionCode: 31 }
const feed = { app: 'com.dravio.kos', version: '0.3.1', build: 31, files: [file] }
const parse = (changes: object) =>
  parseUpdateFeed(JSON.stringify({ ...feed, ...changes }), 'com.dravio.kos')
/**
 * The spread in `parse` replaces `files` as a whole, so the one file is rebuilt with its change.
 */
const withFile = (changes: object) => ({ files: [{ ...file, ...changes }] })

// `toThrow` looks for a part of the message, so the start of a reason is enough.
test.each([
  [{ app: 'com.dravio.toko' }, 'bukan untuk aplikasi ini (com.dravio.toko)'],
  [{ version: '1.2.3.4.5' }, 'versi'],
  [{ version: 3 }, 'versi'],
  [{ build: 0 }, 'nomor build'],
  [{ minVersion: 'x' }, 'versi minimum'],
  [{ signerSha256: 'ab' }, 'sidik penanda tangan'],
  [{ files: [] }, 'daftar file kosong'],
  [{ files: [null] }, 'file'],
  [withFile({ name: '.kos.apk' }), 'nama file'],
  [withFile({ name: '../kos.apk' }), 'nama file'],
  [withFile({ name: 'kos.APK' }), 'nama file'],
  [withFile({ size: 1.5 }), 'ukuran file'],
  [withFile({ sha256: digest.toUpperCase() }), 'sha256'],
  [withFile({ versionCode: '31' }), 'versionCode'],
  [withFile({ abi: 7 }), 'abi'],
])('a feed with %j is refused', (changes, reason) => {
  expect(() => parse(changes)).toThrow(`Info pembaruan tidak valid: ${reason}`)
})

test('what may be missing or written otherwise is read', () => {
  // The signer is written as 32 pairs with colons, 95 characters in capitals. Without colons and
  // in lower case it equals `digest`.
  const read = parse({
    minVersion: null,
    notes: ['Nilai "12.0" tetap', 'Baris dua'],
    signerSha256: 'AB:'.repeat(32).slice(0, -1),
    ...withFile({ abi: null }),
  })
  expect(read).toMatchObject({
    minVersion: '',
    notes: 'Nilai "12.0" tetap\nBaris dua',
    signerSha256: digest,
    releaseDate: null,
    files: [{ abi: 'universal' }],
  })
  // As it is kept on the phone.
  expect(parseUpdateFeed(JSON.stringify(read), 'com.dravio.kos')).toEqual(read)
  expect(parse({ notes: 5 }).notes).toBe('')
  // `JSON.stringify` never writes 31.0, so the text itself is changed. The reader must not let it
  // pass for 31.
  const text = JSON.stringify(feed).replace('"build":31', '"build":31.0')
  expect(() => parseUpdateFeed(text, 'com.dravio.kos')).toThrow('nomor build')
  // The last text is a string that never ends, with half a million escaped quotes. It has to be
  // refused before the number search runs over it.
  for (const noFeed of ['', '<html>', `"${'\\"'.repeat(500_000)}`]) {
    expect(() => parseUpdateFeed(noFeed, 'com.dravio.kos')).toThrow('bukan JSON')
  }
})

test('addresses are safe ones', () => {
  const base = 'https://unduh.example/android/kos'
  expect(feedUrlFor(`${base}/`, 'beta')).toBe(feedUrlFor(base, 'beta'))
  expect(fileUrlFor(base, 'stable', file)).toBe(`${base}/stable/kos-0.3.1.apk`)
  // Plain http is accepted for the device itself, and refused below for another host.
  expect(feedUrlFor('http://127.0.0.1:8080/x', 'stable')).toBe(
    'http://127.0.0.1:8080/x/stable/latest.json',
  )
  expect(() => feedUrlFor('http://unduh.example/x', 'stable')).toThrow('harus https://')
  expect(() => feedUrlFor('javascript:alert(1)', 'stable')).toThrow('harus https://')
  expect(() => feedUrlFor(base, 'alpha')).toThrow('Kanal pembaruan tidak dikenal: alpha')
})

test('no cache answers, and a letter is read as the server wrote it', async () => {
  const asked: string[] = []
  const network = async (url: string, { cache }: RequestInit) => {
    asked.push(`${cache} ${url}`)
    // In latin1 the é is a single byte, and the header names no charset. Read as UTF-8, that byte
    // would be lost.
    const bytes = Buffer.from(JSON.stringify({ ...feed, notes: ['Café'] }), 'latin1')
    return new Response(bytes, { headers: { 'content-type': 'application/json' } })
  }
  const ask = () => fetchUpdateFeed(network, 'https://unduh.example/kos', 'stable')
  expect((await ask()).notes).toBe('Café')
  await ask()
  // Both requests may fall in the same millisecond and must still differ.
  expect(new Set(asked).size).toBe(2)
  expect(asked[0]).toMatch(/^no-store https:\/\/unduh\.example\/kos\/stable\/latest\.json\?t=\d+$/)
})

test.each([
  ['V1.2', '1.2.0', 0],
  ['1.10', '1.9', 1],
  ['2.0.0-rc1', '2.0.0', 0],
  ['0.3', '0.3.0.1', -1],
])('%s against %s is %i', (one, other, order) => expect(compareVersions(one, other)).toBe(order))

test('a phone gets the package for its own processor', () => {
  // A part that does not begin with a digit is read as 0.
  expect(versionParts('1.x')).toEqual([1, 0])
  const files = (...abis: string[]) => ({
    ...parse({}),
    files: abis.map((abi): UpdateFile => ({ ...file, abi })),
  })
  const pick = (...abis: string[]) =>
    pickUpdateFile(files(...abis), ['arm64-v8a', 'armeabi-v7a'])?.abi
  expect(pick('universal', 'armeabi-v7a', 'arm64-v8a')).toBe('arm64-v8a')
  expect(pick('universal', 'armeabi-v7a')).toBe('armeabi-v7a')
  // The first file is for a processor this phone does not have, so its place in the list does not
  // help it.
  expect(pick('x86_64', 'universal')).toBe('universal')
  expect(pick('x86_64')).toBeUndefined()
})
