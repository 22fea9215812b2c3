/*
 * Runs payments through the allocation of a bill and compares what lands on each line, then looks
 * for payments that may have been recorded twice. The table cases start from rows as they are
 * stored and are turned into allocation payments first, the way invoiceTotals does it. The last
 * two tests cover the pairing by amount, time and method, and what makes a found pair go away.
 */
import { expect, test } from 'vitest'
import { allocatePayments, twicePaidCandidates } from './allocation'
import { allocationPayment, findTwicePaidPairs } from './payment-record'

const lines = (...amounts: [string, number][]) =>
  amounts.map(([kind, amountIdr]) => ({ kind, amountIdr }))

/**
 * Without an allocation the column stays null instead of holding the text "null". All payments
 * share one default time, so cases that need an order rely on their place in the list.
 */
const payment = (amount_idr: number, alloc: object | null = null, id = 'p', at = '2026-03-01') => ({
  id,
  amount_idr,
  method: 'CASH' as const,
  alloc_json: alloc && JSON.stringify(alloc),
  at,
})

type Payments = ReturnType<typeof payment>[]

// Each case gives the lines, the payments in the order recorded, and the result. The paid amounts
// follow the lines as listed, not the order in which they are paid: 1100 on late fee 20,
// electricity 150 and rent 1000 fills the rent, puts 100 on electricity and leaves the fee at 0.
test.each<[string, [string, number][], Payments, { due: number; paid: number[] }]>([
  [
    'rent first',
    [
      ['LATE_FEE', 20],
      ['ELECTRICITY', 150],
      ['RENT', 1000],
    ],
    [payment(1100)],
    { due: 1170, paid: [0, 100, 1000] },
  ],
  [
    'equal kinds in their order',
    [
      ['FEE', 50],
      ['DONATION', 30],
      ['ADDON', 20],
    ],
    [payment(60)],
    { due: 100, paid: [50, 10, 0] },
  ],
  [
    'discounts off the first lines',
    [
      ['OPENING', 150],
      ['RENT', 1000],
      ['DISCOUNT', -200],
    ],
    [payment(900)],
    { due: 950, paid: [0, 900, 0] },
  ],
  [
    'credit beyond the bill is dropped',
    [
      ['RENT', 100],
      ['CORRECTION', -500],
    ],
    [payment(10)],
    { due: 0, paid: [0, 0] },
  ],
  [
    'a positive correction only lowers the discount',
    [
      ['RENT', 100],
      ['CORRECTION', 30],
      ['DISCOUNT', -50],
    ],
    [],
    { due: 80, paid: [0, 0, 0] },
  ],
  [
    'unknown kinds take nothing',
    [
      ['RAFFLE', 50],
      ['RENT', 100],
    ],
    [payment(200)],
    { due: 100, paid: [0, 100] },
  ],
  [
    'what became credit pays no later line',
    [
      ['RENT', 1000],
      ['FEE', 50],
    ],
    [payment(1100, { excess: 100 })],
    { due: 1050, paid: [1000, 0] },
  ],
  [
    'what a discount freed pays a later line',
    [
      ['RENT', 1000],
      ['DISCOUNT', -100],
      ['FEE', 50],
    ],
    [payment(1000, { excess: 0 })],
    { due: 950, paid: [900, 0, 50] },
  ],
  [
    'a correction cancels the payment that it names, even when two phones did',
    [
      ['RENT', 1000],
      ['FEE', 50],
    ],
    [
      payment(1000, { excess: 0 }, 'first'),
      payment(50, { excess: 0 }, 'second'),
      payment(-1000, { voids: 'first', excess: 0 }, 'void'),
      payment(-1000, { voids: 'first', excess: 0 }, 'again'),
    ],
    { due: 1050, paid: [50, 0] },
  ],
  [
    'a correction without a name takes back from the last lines',
    [
      ['RENT', 1000],
      ['LATE_FEE', 50],
    ],
    [payment(1150, null, 'a'), payment(-300, null, 'b')],
    { due: 1050, paid: [850, 0] },
  ],
])('%s', (_, amounts, payments, { due, paid }) => {
  const allocation = allocatePayments(lines(...amounts), payments.map(allocationPayment))
  const shares = allocation.payments.flatMap((entry) => entry.shares)
  // Nets what was paid against what was taken back. In the last case 1150 pays 1000 and 50 and
  // leaves 100 over; the correction of 300 takes that 100, then 50 from the late fee and 150 from
  // the rent, so 850 and 0 remain.
  const onLine = amounts.map((__, line) =>
    shares.filter((share) => share.line === line).reduce((sum, share) => sum + share.amountIdr, 0),
  )
  expect(onLine).toEqual(paid)
  expect(allocation).toMatchObject({
    totalDueIdr: due,
    totalAllocatedIdr: paid.reduce((a, b) => a + b, 0),
  })
  // No money may get lost: shares and excess add up to the payment, also for a cancelled one,
  // which has no shares and its whole amount as excess.
  for (const [index, entry] of allocation.payments.entries()) {
    const sum = entry.shares.reduce((total, share) => total + share.amountIdr, entry.excessIdr)
    expect(sum).toBe(payments[index]?.amount_idr)
  }
})

test('equal payments less than 24 hours apart may be one', () => {
  const at = (id: string, time: string, amountIdr = 500, method = 'CASH') => ({
    id,
    amountIdr,
    method,
    at: `2026-03-${time}Z`,
  })
  // a and b are 23 hours 59 minutes apart and b and c one minute, so both pair up. a and c are
  // exactly 24 hours apart, which is already too far.
  const pairs = (...payments: ReturnType<typeof at>[]) => twicePaidCandidates(payments)
  expect(pairs(at('a', '01T08:00'), at('b', '02T07:59'), at('c', '02T08:00'))).toEqual([
    ['a', 'b'],
    ['b', 'c'],
  ])
  // Half by credit and half in cash.
  expect(pairs(at('a', '01T08:00', 500, 'SALDO'), at('b', '01T08:00'))).toEqual([])
  // 501.0 is the same number as 501, so b and c match, while a differs by 1 and stays out.
  expect(pairs(at('a', '01T08:00'), at('b', '01T08:00', 501), at('c', '01T08:00', 501.0))).toEqual([
    ['b', 'c'],
  ])
})

test('a pair is no warning any more once it was kept or one of the two cancelled', () => {
  // The cast lets rows with just the columns of payment() pass for full ones. Both payments have
  // the same amount and time, so only the allocation of b or a further correction can decide the
  // outcome.
  const pairs = (alloc: object, ...more: Payments) =>
    findTwicePaidPairs([
      payment(500, { excess: 500 }, 'a'),
      payment(500, alloc, 'b'),
      ...more,
    ] as never)
  expect(pairs({})).toEqual([['a', 'b']])
  expect(pairs({ keptTwice: true })).toEqual([])
  expect(pairs({}, payment(-500, { voids: 'a' }, 'c'))).toEqual([])
})
