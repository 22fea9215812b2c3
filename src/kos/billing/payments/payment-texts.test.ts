/*
 * Checks the messages that go with bills and payments: the receipt, its note about a stamp, and
 * the text of a bill that was changed. Tests set up a tenant with bills, pay or alter one of them,
 * and then read the text that comes out.
 */
import { expect, test } from 'vitest'
import { pay, setMoment, tenantWithBills } from '../../../../test/bills'
import { ownerPin } from '../../../../test/store'
import { kuitansiForPayment } from '../../../billing/payments/payment-receipt'
import { changeSetting, writeSetting } from '../../../store/settings'

test('a receipt tells what was paid, on the day where the business is', async () => {
  const house = await tenantWithBills({ late: { mode: 'ONCE', amount_idr: 20_000 } })
  const { core, db, bills } = house
  // Still the 27th in Greenwich.
  setMoment('2026-02-27T18:00:00Z')
  // Rent of 1,000,000 and the single fine of 20,000 make 1,020,000; the other 80,000 of this
  // payment becomes credit.
  const [payment] = await pay(house, { invoiceIds: [bills[0]!], amountIdr: 1_100_000 })
  const { paymentId, number } = payment!
  const lines = [
    'Kos Melati',
    `KUITANSI ${number}`,
    'Tanggal 2026-02-28',
    'Diterima dari Sari Wijaya',
    'Tagihan 101-2601 (periode 2026-01)',
    'Sewa kamar: Rp1.000.000',
    'Denda telat: Rp20.000',
    'Kelebihan bayar (jadi saldo): Rp80.000',
    'Jumlah Rp1.100.000 (Tunai)',
    'Sisa tagihan Rp0',
    'Penerima Sari Dewi',
    'Dibuat dengan Dravio Kos',
  ]
  const { text } = await core.payments.receiptWaText(paymentId)
  expect(text).toContain(`\n\n${lines.join('\n')}`)
  expect(text).toMatch(/^Halo Sari Wijaya|^Terima kasih/)
  expect(await core.payments.deliverNewReceipt(paymentId)).toMatchObject({
    subject: `Kuitansi ${number}`,
  })
  // Cancelling gives the id of a second payment with the opposite amount, so the bill lacks its
  // full 1,020,000 again.
  const correction = await core.payments.cancelPayment({
    paymentId,
    reason: 'Salah catat',
    pin: ownerPin,
  })
  changeSetting(db, 'kos', { madeWith: false })
  expect(kuitansiForPayment(db, correction)).toMatchObject({
    amount: -1_100_000,
    bill: { balance: 1_020_000 },
    allocations: [],
    footer: undefined,
  })
})

test('a large amount needs a stamp', async () => {
  const house = await tenantWithBills()
  const noteFor = async (amountIdr: number) => {
    const [payment] = await pay(house, { invoiceIds: [house.bills[0]!], amountIdr })
    return kuitansiForPayment(house.db, payment!.paymentId).note
  }
  writeSetting(house.db, 'billing', { stampDutyThresholdIdr: 100_000 })
  // The threshold itself is still free of the note; it starts one rupiah above.
  expect([await noteFor(100_000), await noteFor(100_001)]).toEqual([
    undefined,
    expect.stringContaining('meterai'),
  ])
})

test('a bill that changed after it was sent is sent as an updated one', async () => {
  const { core, bills } = await tenantWithBills()
  const [invoiceId] = bills as [string]
  const text = async () => (await core.payments.invoiceWaText(invoiceId)).text
  const line = { kind: 'FEE', label: 'Kunci hilang', amountIdr: 25_000 }
  await core.payments.addInvoiceLine({ invoiceId, ...line })
  // The line is there but sent_at isn't set yet, and invoiceWaText needs both a raised rev and
  // sent_at for the updated wording.
  expect(await text()).not.toContain('perbarui')
  await core.payments.markInvoiceSent(invoiceId)
  expect(await text()).toContain('kami perbarui:\nSewa kamar: Rp1.000.000\nKunci hilang: Rp25.000')
})
