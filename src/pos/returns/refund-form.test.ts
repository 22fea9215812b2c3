import { expect, test } from 'vitest'
import { sell } from '../../../test/sales'
import { testStore } from '../../../test/store'
import { createCustomer } from '../../backoffice/customers/customers'
import { refundQtyText, refundStep } from './refund-quantity'

const piece = { uomCode: null, uomFactorMilli: null, unit: null, isFractional: false }
const box = { ...piece, uomCode: 'dus', uomFactorMilli: 6000, unit: 'pcs' }

test.each([
  [piece, 1000, 2000, '2'],
  [{ ...piece, unit: 'kg', isFractional: true }, 500, 1500, '1,5 kg'],
  [box, 6000, 12_000, '2 dus'],
  [box, 6000, 9000, '9 pcs'], // no whole boxes
])('a line of %o comes back in steps of %i', (sold, step, qtyMilli, text) => {
  expect(refundStep(sold)).toBe(step)
  expect(refundQtyText(qtyMilli, sold)).toBe(text)
})

test('the form offers what the sale allows', async () => {
  const app = await testStore()
  const plain = app.core.returns.form(sell(app).saleId)
  expect(plain).toMatchObject({ customerName: undefined, debtText: undefined })
  expect(plain.lines).toMatchObject([{ leftMilli: 1000, canRestock: false }])

  const customerId = createCustomer(app.app.store(), { name: 'Rina', phone: null })
  const { saleId } = sell(app, {
    customerId,
    payments: [{ method: 'CASH', amount: 40_000 }],
    allowPartial: true,
  })
  expect(app.core.returns.form(saleId)).toMatchObject({
    customerName: 'Rina',
    debtText: expect.stringContaining('masih punya piutang Rp60.000:'),
  })
})
