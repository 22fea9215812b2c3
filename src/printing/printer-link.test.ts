/*
 * Drives PrinterLink against a fake phone that records each connect and write and fails the writes
 * it is told to. The tests follow the order of connection strategies from one send to the next,
 * the error after two failed writes, the queueing of simultaneous prints and the error code for
 * each kind of refusal. The link is made with a retry pause of 0, so the second attempt comes
 * without the usual wait.
 */
import { expect, test } from 'vitest'
import { testPhone } from '../../test/phone'
import type { Bluetooth, ConnectOptions, WriteOptions } from '../platform/bluetooth'
import { PrinterLink } from './printer-link'

const slip = new Uint8Array(1000)

/** A phone that opens the line in the first way it is told; each write ends as listed, then well. */
function phoneThat(writes: boolean[], replaced: Partial<Bluetooth> = {}) {
  const connects: ConnectOptions[] = []
  const written: WriteOptions[] = []
  let isOpen = false
  const bluetooth: Bluetooth = {
    ...testPhone().bluetooth,
    async connect(options) {
      connects.push(options)
      isOpen = true
      return { ok: true, strategy: options.strategies[0]!, device: 'RPP02N' }
    },
    async write(options) {
      written.push(options)
      // Each write uses up one entry of the list. A failed one reports 256 of 1000 bytes, the
      // numbers that come back in the error's details.
      const ok = writes.shift() ?? true
      return { ok, written: ok ? 1000 : 256, total: 1000, ...(!ok && { error: 'broken pipe' }) }
    },
    isConnected: async () => isOpen,
    disconnect: async () => {
      isOpen = false
    },
    ...replaced,
  }
  return { link: new PrinterLink(bluetooth, 0), connects, written }
}

test('a new line that fails is tried again in another way, which is the first one next time', async () => {
  // Only the very first write fails: "insecure" is then ruled out for AA and "secure" remembered.
  // BB starts with "insecure" again, because the memory is kept for each printer.
  const { link, connects, written } = phoneThat([false])
  await link.send('AA', slip)
  await link.send('BB', slip)
  await link.send('AA', slip)
  await link.send('AA', slip)
  expect(connects.map(({ mac, strategies, settleMs }) => [mac, strategies[0], settleMs])).toEqual([
    ['AA', 'insecure', 450],
    ['AA', 'secure', 900],
    ['BB', 'insecure', 450],
    ['AA', 'secure', 450], // and then it stays open
  ])
  // During the retry the list is rotated past the failed strategy; on a later connection the
  // proven one is moved to the front and the others keep their order.
  expect(connects[1]?.strategies).toEqual(['secure', 'channel1', 'insecure'])
  expect(connects[3]?.strategies).toEqual(['secure', 'insecure', 'channel1'])
  // 15 s plus 3 ms for each of the 1000 bytes make 18,000 ms.
  expect(written[0]).toMatchObject({ chunk: 256, pauseMs: 10, timeoutMs: 18_000 })
})

test('a printer that takes nothing twice is named, with what was tried', async () => {
  // The first send leaves the line open. The second fails on that old line, which isn't held
  // against "insecure", so the new connection starts with it again.
  const { link, connects } = phoneThat([true, false, false])
  link.nameOf('AA', 'Kasir Depan')
  await link.send('AA', slip)
  await expect(link.send('AA', slip)).rejects.toMatchObject({
    code: 'PRINT_FAILED',
    message: expect.stringMatching(/^Gagal mengirim ke printer Kasir Depan walau/),
    details:
      'dev RPP02N | #1 insecure (sambungan lama): tulis 256/1000 B gagal: broken pipe | #2 insecure: tulis 256/1000 B gagal: broken pipe',
  })
  expect(connects).toHaveLength(2)
})

test('two prints at once come out one after the other', async () => {
  const order: string[] = []
  const { link } = phoneThat([], {
    async write({ bytes }) {
      order.push(`start ${bytes.length}`)
      // Leaves time in which a second write could start if sends didn't queue.
      await new Promise((resolve) => setTimeout(resolve, 5))
      order.push(`end ${bytes.length}`)
      return { ok: true, written: 0, total: 0 }
    },
  })
  await Promise.all([link.send('AA', slip), link.send('AA', slip.subarray(1))])
  expect(order).toEqual(['start 1000', 'end 1000', 'start 999', 'end 999'])
})

// Each row replaces one call of the phone. A rejected enabled() counts as switched off, and a
// rejected connect() depends on the error's name: NotAllowedError means permission, others an
// unreachable printer.
test.each<[string, string, Partial<Bluetooth>]>([
  ['BT_PERMISSION', 'Izin Bluetooth ditolak.', { requestPermission: async () => 'blocked' }],
  ['BT_PERMISSION', 'Izin Bluetooth belum', { requestPermission: async () => 'denied' }],
  [
    'BT_PERMISSION',
    'Izin Bluetooth belum',
    { connect: () => Promise.reject(new DOMException('no', 'NotAllowedError')) },
  ],
  ['BT_OFF', 'Bluetooth HP mati.', { enabled: async () => false }],
  ['BT_OFF', 'Bluetooth HP mati.', { enabled: () => Promise.reject(new Error('?')) }],
  ['PRINTER_OFFLINE', 'Printer tidak bisa', { connect: async () => ({ ok: false }) }],
  ['PRINTER_OFFLINE', 'Printer tidak bisa', { connect: () => Promise.reject(new Error('?')) }],
])('%s: %s', async (code, message, replaced) => {
  const { link } = phoneThat([], replaced)
  await expect(link.send('AA', slip)).rejects.toMatchObject({
    code,
    message: expect.stringContaining(message),
  })
})
