/*
 * Checks choosing, connecting, writing and disconnecting against PrinterPort objects instead of a
 * real printer. phoneWith picks a printer first, because connect needs the mac that choosing
 * gives. Tests then set room or answers on a port to make it stall, and read printed to see which
 * bytes came out.
 */
import { expect, test } from 'vitest'
import { bluetoothWith, PrinterPort } from '../../test/printer-port'

/**
 * Values start again at 0 after 255. In chunks of 256 the 600 bytes go out as 256, 256 and 88, so
 * the last piece is a short one.
 */
const slip = Uint8Array.from({ length: 600 }, (_, index) => index)
const printing = { bytes: slip, chunk: 256, pauseMs: 0, timeoutMs: 250 }
const connecting = { strategies: [], timeoutMs: 250, settleMs: 0, fallbackSettleMs: 0 }

async function phoneWith(...ports: PrinterPort[]) {
  const bluetooth = bluetoothWith(...ports)
  const printer = await bluetooth.choose('paired')
  return { bluetooth, mac: printer?.mac ?? '' }
}

test('prints on the printer chosen last, one slip after the other', async () => {
  const [old, port] = [new PrinterPort(), new PrinterPort()]
  const { bluetooth, mac } = await phoneWith(old, port)
  expect(await bluetooth.connect({ ...connecting, mac })).toMatchObject({ ok: true })
  for (let slips = 1; slips <= 2; slips++) {
    expect(await bluetooth.write(printing)).toEqual({ ok: true, written: 600, total: 600 })
    expect(port.printed).toHaveLength(slips * 600)
  }
  expect(port.printed.slice(600)).toEqual([...slip])
  expect(old.printed).toEqual([])
})

test('what a stuck printer did not take never comes out later', async () => {
  const port = new PrinterPort()
  const { bluetooth, mac } = await phoneWith(port)
  await bluetooth.connect({ ...connecting, mac })
  port.room = 300
  // Room for 300 fits the first 256 bytes but not the next 256, so written stays at 256 until the
  // 250 ms run out.
  expect(await bluetooth.write(printing)).toMatchObject({ ok: false, written: 256, total: 600 })
  port.room = Infinity
  await bluetooth.disconnect()
  expect(await bluetooth.isConnected()).toBe(false)

  await bluetooth.connect({ ...connecting, mac })
  expect(await bluetooth.write(printing)).toMatchObject({ ok: true })
  expect(port.printed).toEqual([...slip.subarray(0, 256), ...slip])
})

test('a printer that answers too late is let go for other phones', async () => {
  const port = new PrinterPort()
  port.answers = false
  const { bluetooth, mac } = await phoneWith(port)
  expect(await bluetooth.connect({ ...connecting, mac })).toMatchObject({ ok: false })
  port.answers = true
  // connect does not wait for the close, hence the poll. Null can only come once opened is true,
  // so the port did open late and was closed again.
  await expect.poll(() => port.opened && port.writable).toBeNull()
})

test('a printer the browser has forgotten has to be chosen again', async () => {
  const { bluetooth } = await phoneWith()
  await expect(bluetooth.connect({ ...connecting, mac: 'rfcomm' })).rejects.toMatchObject({
    code: 'BT_PERMISSION',
  })
})
