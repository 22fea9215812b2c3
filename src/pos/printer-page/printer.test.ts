/*
 * Runs the printer page and the delivery of payment receipts against a fake Bluetooth port, whose
 * paper() turns what was sent back into lines, cuts and drawer openings. The tests follow a
 * printer from being picked through printing, a broken connection and the drawer, to a store
 * without one, where a PDF takes the place of paper. Expected lines are exact, spaces included, so
 * a change to the layout of the test page, the receipt or the sample has to be made here too.
 */
import { expect, test } from 'vitest'
import { bluetoothWith, PrinterPort } from '../../../test/printer-port'
import { sell } from '../../../test/sales'
import { addStaff, signInAs, testStore } from '../../../test/store'
import type { PaymentReceipt } from '../../printing/payment-receipt'
import { changeSetting, readSetting, writeSetting } from '../../store/settings'
import { deliverPaymentReceipt } from '../printer/deliver-payment-receipt'
import { readPrinterSetting } from '../printer/printer-setting'

/**
 * Finding is also what picks and saves the printer, so the store can print as soon as this
 * returns.
 */
async function storeWithPrinter() {
  const port = new PrinterPort()
  const store = await testStore({ bluetooth: bluetoothWith(port) })
  const found = await store.core.printer.find('paired')
  return { ...store, port, found }
}

/**
 * The name is long enough to wrap, and one allocation is negative: 1,150,000 less 50,000 gives the
 * amount of 1,100,000.
 */
const receipt: PaymentReceipt = {
  number: 'KWT-0001',
  businessName: 'Kos Melati',
  payer: 'Rina Kusumawardhani Prameswari',
  bill: { number: 'INV-7', period: '2026-03', balance: 50_000 },
  paidOn: '2026-03-05',
  method: 'Tunai',
  receiver: 'Sari Dewi',
  amount: 1_100_000,
  allocations: [
    { label: 'Sewa', amount: 1_150_000 },
    { label: 'Koreksi', amount: -50_000 },
  ],
  note: undefined,
  footer: 'Dibuat dengan Dravio Kos',
}

test('a picked printer prints the test page, whose codes can be read', async () => {
  const { core, db, port, found } = await storeWithPrinter()
  expect(found).toEqual([{ mac: 'rfcomm', name: 'Printer Bluetooth', isPrinter: true }])
  expect(await core.printer.printTestPage()).toBe('Struk tes tercetak di Printer Bluetooth')
  // Paper of 58 mm holds 32 characters in a line.
  expect(await port.paper()).toEqual({
    lines: [
      '          TES PRINTER',
      '           Dravio Kos',
      '--------------------------------',
      'Lebar kertas               58 mm',
      'Rp                     1.234.567',
      '  [BARCODE LDR-20261017-0001]',
      'QR (tautan cek status di nota):',
      '  [QR https://dravio.example]',
    ],
    cuts: 1,
    drawerOpened: 0,
  })

  // Emptied so that paper() shows the second page alone.
  port.printed.length = 0
  core.printer.change({ widthMm: 80, qrMode: 'native' })
  await core.printer.printTestPage()
  const { lines } = await port.paper(80)
  // The label has 12 characters and the value is padded to 36, which fills the 48 columns of 80 mm
  // paper.
  expect(lines[3]).toBe(`Lebar kertas${'80 mm'.padStart(36)}`)
  expect(lines.at(-1)?.trim()).toBe('[QR https://dravio.example]')
  // The mac and name from the pick outlast a change that does not mention them, and the QR mode is
  // stored in capitals.
  expect(readSetting(db, 'printer.mobile')).toEqual({
    mac: 'rfcomm',
    name: 'Printer Bluetooth',
    widthMm: 80,
    qrMode: 'NATIVE',
    drawerKick: 'CASH',
    autoPrintTicket: true,
  })
})

test('a line that breaks in the middle of a receipt is opened again for the whole of it', async () => {
  const { core, port } = await storeWithPrinter()
  port.breaksAfter = 20
  await core.printer.printTestPage()
  const { lines, cuts } = await port.paper()
  // One width line and one cut mean that the paper holds the page once, without the broken attempt
  // beside it.
  expect(lines.filter((line) => line.includes('Lebar kertas'))).toHaveLength(1)
  expect(cuts).toBe(1)
})

test('the drawer opens by its setting, and never for a later copy', async () => {
  const { app, core, port } = await storeWithPrinter()
  // Each row has the drawer setting, how the payment was made and how often the drawer should
  // open. An undefined payment stands for a later copy, which keeps the drawer shut even under
  // EVERY.
  for (const [drawerKick, first, opened] of [
    ['CASH', 'cash', 1],
    ['CASH', 'cashless', 0],
    ['EVERY', 'cashless', 1],
    ['OFF', 'cash', 0],
    ['EVERY', undefined, 0],
  ] as const) {
    core.printer.change({ drawerKick })
    // Without this, openings from the rows before would be counted again.
    port.printed.length = 0
    await deliverPaymentReceipt(app.store(), receipt, first)
    expect([drawerKick, first, (await port.paper()).drawerOpened]).toEqual([
      drawerKick,
      first,
      opened,
    ])
  }
})

test('a payment receipt is printed, or a PDF without a printer', async () => {
  const { app, db, port } = await storeWithPrinter()
  expect(await deliverPaymentReceipt(app.store(), receipt)).toEqual({
    printed: 'Kuitansi tercetak di Printer Bluetooth',
  })
  // With the next word the payer's line would need 33 characters, one more than fits, so it breaks
  // after the first name. Amounts are pushed to the right edge, on a line of their own for
  // allocations.
  expect((await port.paper()).lines).toEqual([
    '           Kos Melati',
    '--------------------------------',
    '            KUITANSI',
    '            KWT-0001',
    '--------------------------------',
    'Tanggal 2026-03-05',
    'Diterima dari Rina',
    'Kusumawardhani Prameswari',
    'Tagihan INV-7 (periode 2026-03)',
    '--------------------------------',
    'Sewa',
    '                     Rp1.150.000',
    'Koreksi',
    '                       -Rp50.000',
    '--------------------------------',
    'Jumlah               Rp1.100.000',
    'Cara bayar                 Tunai',
    'Sisa tagihan            Rp50.000',
    'Penerima               Sari Dewi',
    '    Dibuat dengan Dravio Kos',
    '       dravio.example/kos',
  ])

  // Clearing the mac leaves the store without a printer, so the same call now gives a PDF.
  changeSetting(db, 'printer.mobile', { mac: '' })
  const pdf = await deliverPaymentReceipt(app.store(), receipt)
  expect(pdf).toMatchObject({
    subject: 'Kuitansi KWT-0001',
    file: { name: 'kuitansi-KWT-0001.pdf', type: 'application/pdf' },
  })
  // A single-byte encoding turns each byte into one character, so the binary parts of the PDF
  // cannot break the decoding. A result without a file gives no texts and fails the comparison
  // below.
  const content = 'file' in pdf ? new TextDecoder('latin1').decode(pdf.file.content) : ''
  // Collects the strings that the PDF draws, in the order they are written.
  const texts = [...content.matchAll(/Td \((.*)\) Tj/g)].map(([, text]) => text)
  // The first string is left out of the comparison. Round brackets mark the ends of a PDF string,
  // so those within the text carry a backslash.
  expect(texts.slice(1)).toEqual([
    'Kos Melati',
    'KUITANSI KWT-0001',
    'Tanggal 2026-03-05',
    'Diterima dari Rina Kusumawardhani Prameswari',
    'Tagihan INV-7 \\(periode 2026-03\\)',
    'Sewa: Rp1.150.000',
    'Koreksi: Rp-50.000',
    'Jumlah Rp1.100.000 \\(Tunai\\)',
    'Sisa tagihan Rp50.000',
    'Penerima Sari Dewi',
    'Dibuat dengan Dravio Kos',
    'dravio.example/kos',
  ])
})

test('without a printer nothing is printed, and a damaged setting can be mended', async () => {
  const { core, db } = await testStore()
  await expect(core.printer.testDrawer()).rejects.toMatchObject({ code: 'NO_PRINTER' })
  // Each field is wrong in its own way: a number for the mac, text for the width, a QR mode not in
  // capitals and a blank name. Reading replaces each with its default instead of throwing.
  writeSetting(db, 'printer.mobile', { mac: 7, widthMm: '80', qrMode: 'native', name: ' ' })
  expect(readPrinterSetting(db)).toEqual({
    mac: undefined,
    name: undefined,
    widthMm: 58,
    qrMode: 'image',
    drawerKick: 'CASH',
    autoPrintTicket: true,
  })
})

test('the sample shows the last sale to who may see it, and the footer unless it is off', async () => {
  // Hides the imported test function within this block; sell and the staff helpers below take this
  // store.
  const test = await testStore()
  const { core, db } = test
  const sample = () => core.printer.receiptPreview().split('\n')
  // Before any sale the sample has just the business name, a rule and the closing words.
  const empty = [
    '           Kos Melati',
    '-'.repeat(32),
    ' Terima kasih. Simpan kuitansi',
    '    ini sebagai bukti bayar.',
  ]
  const footer = ['    Dibuat dengan Dravio Kos', '       dravio.example/kos']
  expect(sample()).toEqual([...empty, ...footer])
  // Takes away the last two lines only; the store's own closing words stay.
  changeSetting(db, 'kos', { madeWith: false })
  expect(sample()).toEqual(empty)
  const { number } = sell(test)
  // "No" and a number padded to 30 fill the 32 columns.
  expect(sample()).toContain(`No${number.padStart(30)}`)
  signInAs(test, addStaff(test, 'PETUGAS'))
  // The sale still exists, but this role gets the sample as if there were none.
  expect(sample()).toEqual(empty)
})
