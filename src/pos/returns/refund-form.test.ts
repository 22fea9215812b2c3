/*
 * Checks how a return is entered: the step and wording of quantities, what the form reads from a
 * sale, and how the choices become request lines. The form test needs a store; the other two work
 * on plain objects.
 */
import { expect, test } from 'vitest'
import { sell } from '../../../test/sales'
import { testStore } from '../../../test/store'
import { createCustomer } from '../../backoffice/customers/customers'
import { refundQtyText, refundStep, requestLines } from './refund-quantity'

const piece = { uomCode: null, uomFactorMilli: null, unit: null, isFractional: false }
/**
 * 6000 thousandths are 6 pcs in one dus. So 12,000 reads as 2 dus, while 9000 would be one and a
 * half and is told as 9 pcs.
 */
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
  // A sale with no customer and no debt leaves both texts undefined.
  const plain = app.core.returns.form(sell(app).saleId)
  expect(plain).toMatchObject({ customerName: undefined, debtText: undefined })
  expect(plain.lines).toMatchObject([{ leftMilli: 1000, canRestock: false }])

  const customerId = createCustomer(app.app.store(), { name: 'Rina', phone: null })
  // The sale comes to 100,000, so paying 40,000 leaves the 60,000 expected in the debt text.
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

test('what was chosen is never more than what others have left of it', () => {
  const lines = [
    { id: 'gone', leftMilli: 0 },
    { id: 'less', leftMilli: 1000 },
    { id: 'all', leftMilli: 3000 },
    { id: 'none', leftMilli: 1000 },
  ]
  // `less` asks for 2000 where 1000 is left and is cut to 1000. `gone` has nothing left and `none`
  // was not chosen, so neither is requested. `all` is kept out of stock, hence `restock: false`.
  // The result follows the order of `lines`, not that of `quantities`.
  const quantities = { all: 3000, less: 2000, gone: 1000 }
  expect(requestLines(lines, { quantities, keptOut: ['all'] })).toEqual([
    { saleItemId: 'less', qtyMilli: 1000, restock: true },
    { saleItemId: 'all', qtyMilli: 3000, restock: false },
  ])
})
