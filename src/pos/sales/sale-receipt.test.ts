/*
 * Checks the printed text of sale receipts and return notes against a store made anew for each
 * test, with the clock fixed. Most sales go through the ordinary selling helper, after which rows
 * are changed directly to reach states that would take long to set up. Receipts are built either
 * straight from saleReceiptText or through the delivery functions, which add the access checks and
 * the subject.
 */
import { beforeEach, expect, test } from 'vitest'
import { sell } from '../../../test/sales'
import { addLocation, addStaff, signInAs, type TestApp, testStore } from '../../../test/store'
import { postCustomerCredit } from '../../backoffice/customers/customer-credit'
import { createCustomer } from '../../backoffice/customers/customers'
import { postLoyaltyPoints } from '../../backoffice/customers/loyalty-points'
import { setAppClock } from '../../db/clock'
import { updateRow } from '../../db/rows'
import type { RowChanges } from '../../db/schema/tables'
import type { Delivery } from '../../printing/delivery'
import { receiptLinesText } from '../../printing/receipt-text'
import { changeSetting } from '../../store/settings'
import { updateSyncSettings } from '../../store/sync-settings'
import { unreturnedLines } from '../returns/refund-plan'
import { refundApprovedSale } from '../returns/refund-sale'
import { deliverReturnNote, deliverSaleReceipt } from './deliver-receipts'
import { type ReceiptOptions, saleReceiptText } from './sale-receipt'

let app: TestApp & { ownerId: string }

beforeEach(async () => {
  app = await testStore()
  // Months count from 0, so this is 5 March 2026, 14:07; the expected dates and the points dated
  // before and after the sale depend on it.
  setAppClock(() => new Date(2026, 2, 5, 14, 7))
})

/**
 * Lays out and renders at 32 characters, the width for which the expected lines are padded;
 * options may override only the layout width.
 */
const receipt = (saleId: string, options: Partial<ReceiptOptions> = {}) =>
  receiptLinesText(saleReceiptText(app.app.store(), saleId, { width: 32, ...options }), 32)

/**
 * Narrows a delivery to the kind that carries text, and fails loudly if another kind arrives, so
 * that later expectations do not run on a missing text.
 */
async function shared(delivery: Promise<Delivery>) {
  const document = await delivery
  if (!('text' in document)) throw new Error('Not shared as a text')
  return document
}

/**
 * Changes every line of the sale, which suits the sales of one line used here.
 */
const changeLine = (saleId: string, changes: RowChanges<'sale_items'>) =>
  updateRow(app.db, 'sale_items', changes, 'sale_id = ?', [saleId])

test('a receipt shows the sale, its money and what the customer has left', () => {
  const store = app.app.store()
  updateRow(
    app.db,
    'business_profile',
    { address: 'Jl. Mawar 1', receipt_footer: 'Salam' },
    '1',
    [],
  )
  const customerId = createCustomer(store, { name: 'Rina', phone: null })
  postCustomerCredit(store, { customerId, amount: 70_000, kind: 'TOPUP', note: null })
  // What is only kept for her is nothing that she has left.
  const deposit = { kind: 'DEPOSIT', refType: 'kos_deposit', refId: 'lease', note: null } as const
  // If the deposit counted as credit, the receipt would end with 1.000.000 instead of 0 under
  // "Sisa saldo".
  postCustomerCredit(store, { customerId, amount: 1_000_000, ...deposit })
  // The prices come to 175,000 and the payments to 180,000, so 5,000 is change. The credit part
  // uses up the whole top-up of 70,000, and the balance line must still print although it is 0.
  const { saleId, number } = sell(app, {
    customerId,
    prices: [150_000, 25_000],
    note: 'Maret',
    payments: [
      { method: 'STORE_CREDIT', amount: 70_000 },
      { method: 'CASH', amount: 110_000 },
    ],
  })
  // Comparing the whole text also pins the order of the blocks and the separators. "No" takes 2
  // characters and the padded number 30, which fills the 32.
  expect(receipt(saleId)).toBe(
    [
      '           Kos Melati',
      '          Jl. Mawar 1',
      '--------------------------------',
      `No${number.padStart(30)}`,
      'Tanggal         05/03/2026 14:07',
      'Kasir                  Sari Dewi',
      'Pelanggan                   Rina',
      '--------------------------------',
      'Layanan 1',
      '  1 x 150.000            150.000',
      'Layanan 2',
      '  1 x 25.000              25.000',
      '--------------------------------',
      'Subtotal                 175.000',
      'TOTAL                    175.000',
      '--------------------------------',
      'Saldo pelanggan           70.000',
      'Tunai                    110.000',
      'Kembali                    5.000',
      '--------------------------------',
      'Sisa saldo                     0',
      '--------------------------------',
      'Catatan: Maret',
      '',
      '             Salam',
    ].join('\n'),
  )
})

test('a line shows its options, its unit and what it gives away', () => {
  const { saleId } = sell(app)
  // 18,000 thousandths at 12,000 to a box make 1.5 boxes. The line prints 95,000 + 5,000 = 100,000
  // and then takes the discount off again. In the modifiers, the 7 is no object and the empty name
  // is no text, so only two names remain.
  changeLine(saleId, {
    qty_milli: 18_000,
    uom_code: 'DUS',
    uom_factor_milli: 12_000,
    line_discount: 5000,
    net: 95_000,
    promotion_id: 'tier:GOLD',
    modifiers_json: '[{"name":"Dingin"},7,{"name":""},{"name":"Manis"}]',
    note: 'antar',
  })
  // These sums are written straight into the sale because the receipt prints stored totals and
  // does not add up the lines again. The negative rounding shows that this line is not limited to
  // amounts above zero.
  const changes = { discount_total: 5000, tax_total: 9415, rounding_adjustment: -15 }
  updateRow(app.db, 'sales', changes, 'id = ?', [saleId])
  updateRow(app.db, 'business_profile', { tax_rate_bps: 1150 }, '1', [])
  const text = receipt(saleId)
  expect(text).toContain(
    [
      'Layanan 1',
      '+ Dingin, Manis',
      '  1,5 DUS x 100.000      100.000',
      '  Diskon member Gold      -5.000',
      '* antar',
    ].join('\n'),
  )
  expect(text).toContain(
    [
      'Total diskon              -5.000',
      'PPN 11,5% (inklusif)       9.415',
      'Pembulatan                   -15',
    ].join('\n'),
  )
  expect(text).toContain('Harga sudah termasuk pajak')

  // A factor of 0 cannot be divided by, so the quantity falls back to the plain 1,005 without the
  // box code. Unreadable modifiers cost only their own line, not the receipt.
  changeLine(saleId, { qty_milli: 1005, uom_factor_milli: 0, modifiers_json: '{broken' })
  expect(receipt(saleId)).toContain('Layanan 1\n  1,005 x 100.000        100.000')
})

test('a member sees the points that they had after the sale', () => {
  changeSetting(app.db, 'loyalty', { enabled: true })
  const store = app.app.store()
  const customerId = createCustomer(store, { name: 'Rina', phone: null })
  const { saleId } = sell(app, { customerId })
  // The m flag lets ^ and $ match at each line, so the pattern must fill a whole line of the
  // receipt.
  expect(receipt(saleId)).toMatch(/^Poin +10$/m)
  const points = { customerId, kind: 'ADJUST', note: '', refType: 'manual' } as const
  // Dated before the sale, these 1,250 join the 10 earned by it to make 1.260. The 9 of the next
  // day come after the sale and must stay out.
  postLoyaltyPoints(store, { ...points, points: 1250, at: '2026-03-01T00:00:00.000Z' })
  postLoyaltyPoints(store, { ...points, points: 9, at: '2026-03-06T00:00:00.000Z' })
  expect(receipt(saleId)).toMatch(/^Poin +1\.260$/m)
  expect(receipt(sell(app).saleId)).not.toContain('Poin')
})

test('with several stores each has its own texts, and a copy names phone and state', async () => {
  const place = addLocation(app, { name: 'Cimahi', type: 'STORE', phone: '022-123' })
  updateRow(app.db, 'business_profile', { address: 'Jl. Mawar 1' }, '1', [])
  const { saleId, number } = sell(app)
  // The sale is moved and voided directly in its row, so the test needs neither a second till nor
  // the steps of a real void.
  updateRow(app.db, 'sales', { location_id: place, status: 'VOIDED' }, 'id = ?', [saleId])
  updateSyncSettings(app.db, { enabled: true, deviceCode: 'H2', locationId: place })
  const { subject, text } = await shared(deliverSaleReceipt(app.app.store(), saleId))
  expect(subject).toBe(`Struk ${number}`)
  // Centred lines carry leading spaces, hence the trim. The address comes from the business
  // profile because the new store was given only a phone; arrayContaining leaves order and other
  // lines open.
  expect(text.split('\n').map((line) => line.trim())).toEqual(
    expect.arrayContaining([
      'Kos Melati · Cimahi',
      'Jl. Mawar 1',
      'Telp. 022-123',
      '*** SALINAN ***',
      '*** DIBATALKAN ***',
      'Perangkat            H2 · Cimahi',
    ]),
  )

  // A manager passes the permission check but has no access to the outlet of the sale; the GUDANG
  // role below already fails on the permission. The two messages tell the checks apart.
  signInAs(app, addStaff(app, 'MANAGER', { location_ids_json: '["elsewhere"]' }))
  await expect(deliverSaleReceipt(app.app.store(), saleId)).rejects.toThrow('di luar akses Anda')
  signInAs(app, addStaff(app, 'GUDANG'))
  await expect(deliverSaleReceipt(app.app.store(), saleId)).rejects.toThrow(
    'Anda tidak memiliki akses',
  )
})

test('a return note tells where the money went, also for a customer who was merged', async () => {
  const store = app.app.store()
  const [old, current] = ['Rina', 'Rina S.'].map((name) =>
    createCustomer(store, { name, phone: null }),
  )
  // 60,000 of 100,000 is paid, leaving 40,000 owed; the refund has to settle that debt first.
  const { saleId, number } = sell(app, {
    customerId: old!,
    payments: [{ method: 'CASH', amount: 60_000 }],
    allowPartial: true,
  })
  // The sale keeps pointing at the old customer. The note must still print that name, yet find the
  // balance that the refund leaves after the merge.
  app.db.execute('UPDATE customers SET merged_into = ? WHERE id = ?', [current!, old!])
  const supervisor = addStaff(app, 'SUPERVISOR', { name: 'Budi' })
  // Of the 100,000 returned, 40,000 lowers the debt and 60,000 becomes credit. The lines are built
  // with restock false, which puts "(tidak kembali ke stok)" on the note.
  const refund = refundApprovedSale(store, {
    saleId,
    lines: unreturnedLines(app.db, saleId, { restock: false }),
    method: 'STORE_CREDIT',
    reason: 'Batal pindah',
    idempotencyKey: 'refund-1',
    approvedBy: supervisor,
  })
  const note = (asCopy: boolean) => shared(deliverReturnNote(store, refund.refundId, { asCopy }))
  const { subject, text } = await note(false)
  expect(subject).toBe(`Nota retur ${refund.number}`)
  // The label of the repayment is cut after 25 characters, so that a space and the 6 characters of
  // 60.000 still fit into the 32.
  expect(text).toBe(
    [
      '           Kos Melati',
      '           NOTA RETUR',
      '--------------------------------',
      `No${refund.number.padStart(30)}`,
      'Tanggal         05/03/2026 14:07',
      `Struk asal${number.padStart(22)}`,
      'Kasir                  Sari Dewi',
      'Disetujui                   Budi',
      'Pelanggan                   Rina',
      '--------------------------------',
      'Layanan 1',
      '  1                      100.000',
      '  (tidak kembali ke stok)',
      '--------------------------------',
      'TOTAL RETUR              100.000',
      'Mengurangi piutang        40.000',
      'Dikembalikan (Saldo pelan 60.000',
      'Sisa saldo                60.000',
      '--------------------------------',
      'Alasan: Batal pindah',
      '',
      'Pelanggan                  Kasir',
      '',
      '',
      '(________)            (________)',
      '    Dibuat dengan Dravio Kos',
      'https://dravio.example/r/kos/teks',
    ].join('\n'),
  )
  // The receipt of the sale is built from the rows as they stand, so the refund made since then
  // appears on it.
  expect(receipt(saleId)).toContain('Diretur/refund          -100.000')
  // The phone is set to the time of Jakarta, the house stands in Papua.
  changeSetting(app.db, 'kos', { zone: 'WIT' })
  expect(receipt(saleId)).toContain('Tanggal         05/03/2026 16:07')

  // Pieces of a box come back as pieces.
  app.db.execute("UPDATE sale_items SET uom_code = 'DUS', uom_factor_milli = 12000")
  // A return of 1,000 thousandths is one piece, not a whole box of 12,000, so it prints as 1 with
  // no box code.
  expect((await note(false)).text).toContain('\n  1      ')
  // 24,000 thousandths are exactly two boxes, so the unit of the sale is used. With restock set,
  // the separator follows the item at once, which the pattern below checks by leaving no room for
  // a stock remark.
  app.db.execute('UPDATE refund_items SET qty_milli = 24000, restock = 1')
  expect((await note(true)).text).toMatch(/SALINAN.*\n {2}2 DUS {2}[^\n]*\n---/s)
})
