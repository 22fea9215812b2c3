/*
 * Builds small archives with the writer, changes single bytes in them and checks what the reader
 * makes of them. Whole archives must give back their text. Damaged ones must be refused with the
 * matching message, some while the directory is listed, others only once the text is asked for.
 * The last test spends one archive's unpacking allowance over several reads.
 */
import { expect, test } from 'vitest'
import { readZipEntries, zipEntryText } from './zip-reader'
import { writeZip } from './zip-writer'

const encode = (text: string) => new TextEncoder().encode(text)
const stored = (name = 'isi.xml', text = '<isi/>') => writeZip([{ name, data: encode(text) }])

/** An archive of one file, its data already packed with the given method. */
function packed(data: Uint8Array, method: number) {
  // The header in front of the data keeps method 0: the reader takes the method from the
  // directory, so one byte is enough.
  const zip = writeZip([{ name: 'isi.xml', data }])
  zip[zip.length - 22 - 53 + 10] = method // in the directory: 46 bytes and the name, 7 letters
  return zip
}

async function deflated(stream: ReadableStream<Uint8Array<ArrayBuffer>>) {
  const bytes = stream.pipeThrough(new CompressionStream('deflate-raw'))
  return new Uint8Array(await new Response(bytes).arrayBuffer())
}

const with65535Comment = (zip: Uint8Array) => {
  // The last two bytes of the end record hold the length of the comment. 0xffff is the most they
  // can say, so the record now lies as far from the end as the reader has to search.
  const longer = new Uint8Array(zip.length + 0xffff)
  longer.set(zip)
  longer.set([0xff, 0xff], zip.length - 2)
  return longer
}

test('a stored and a deflated file are read, by a name in any letter case', async () => {
  const text = 'Kamar 12 · Rp1.500.000'
  const zip = packed(await deflated(new Blob([text]).stream()), 8)
  expect(await zipEntryText(readZipEntries(zip), 'ISI.xml')).toBe(text)
  expect(await zipEntryText(readZipEntries(stored()), 'isi.xml')).toBe('<isi/>')
  expect(await zipEntryText(readZipEntries(with65535Comment(stored())), 'isi.xml')).toBe('<isi/>')
  expect(await zipEntryText(readZipEntries(stored()), 'lain.xml')).toBe('')
})

const changed = (at: number, value: number) => {
  const zip = stored()
  // A negative place counts from the end, where the end record takes 22 bytes: -6 is its byte 16,
  // the start of the directory's offset. -22 - 53 + 22 is the third byte of the packed size, so a
  // 1 there adds 65,536 to the 6 bytes of data.
  zip[at < 0 ? zip.length + at : at] = value
  return zip
}

test.each([
  [
    'a text',
    encode('PK, tetapi bukan arsip sama sekali'),
    'File .xlsx rusak (bukan zip yang utuh)',
  ],
  ['a cut-off archive', stored().subarray(0, -30), 'File .xlsx rusak (bukan zip yang utuh)'],
  ['a directory that is elsewhere', changed(-6, 9), 'File .xlsx rusak (daftar isi zip)'],
  ['a file without its header', changed(0, 0), 'File .xlsx rusak (isi zip)'],
  ['a file longer than the archive', changed(-22 - 53 + 22, 1), 'File .xlsx terpotong'],
  ['another method', packed(encode('x'), 9), 'File .xlsx memakai kompresi yang tidak dikenal'],
])('%s is refused', (_, bytes, message) => {
  expect(() => readZipEntries(bytes)).toThrow(
    expect.objectContaining({ code: 'VALIDATION', message }),
  )
})

test('damaged and cut-off packed data is refused', async () => {
  const good = await deflated(new Blob(['Kamar '.repeat(1000)]).stream())
  for (const bad of [good.subarray(0, -4), encode('bukan data terkompresi')]) {
    await expect(zipEntryText(readZipEntries(packed(bad, 8)), 'isi.xml')).rejects.toThrow(
      'File .xlsx rusak (isi zip)',
    )
  }
})

test('a small archive cannot unpack to more than a phone can hold', async () => {
  const limit = 1_000_000
  const unpacksTo = async (bytes: number) =>
    readZipEntries(packed(await deflated(new Blob(['0'.repeat(bytes)]).stream()), 8), limit)
  await expect(zipEntryText(await unpacksTo(limit + 1), 'isi.xml')).rejects.toThrow(
    'File terlalu besar',
  )
  // The allowance is twice the limit, 2,000,000 bytes: two reads bring it to exactly 0, which
  // still passes, and the third goes below.
  const entries = await unpacksTo(limit)
  const read = () => zipEntryText(entries, 'isi.xml').then((text) => text.length)
  expect([await read(), await read()]).toEqual([limit, limit])
  await expect(read()).rejects.toThrow('File terlalu besar') // each fits, all together do not
})
