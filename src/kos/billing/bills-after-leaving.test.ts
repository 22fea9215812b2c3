import { afterEach, test } from 'vitest'
import { pay } from '../../../test/bills'
import { billFor, twoPhones, wakeOn } from '../../../test/rent'
import { ownerPin, type TestApp } from '../../../test/store'
import { setAppClock } from '../../db/clock'
import { readMoveOutChoices } from '../move-out/move-out-choices'

afterEach(() => setAppClock(undefined))

const nothing = { count: 0, totalOwed: 'Belum bayar Rp0', ready: 0, reminders: 0, tooMuch: [] }

function asked({ core }: TestApp) {
  const { unpaid, ready, reminders, twicePaid } = core.kosHome.view().house!.money!
  const tooMuch = twicePaid.map(({ details }) => details)
  return { count: unpaid.count, totalOwed: unpaid.title, ready, reminders, tooMuch }
}

test.each([
  ['planned', () => {}, []],
  ['sent', ({ core }: TestApp, bill: string) => core.payments.issueInvoices([bill]), []],
  [
    'took money for',
    (phone: TestApp, bill: string) => pay(phone, { invoiceIds: [bill] }),
    ['Tagihan 101-2604 dibayar lebih Rp1.000.000.'],
  ],
])(
  'nobody owes the rent that one phone %s after another one settled the lease',
  async (_, work, tooMuch) => {
    const { first, second, meet, both, leaseId, scheduleId, march } = await twoPhones()
    pay(first, { invoiceIds: [march] })
    await meet()
    first.core.leases.giveNotice(leaseId, '2026-04-09')
    wakeOn('2026-04-09', first, second)
    first.core.moveOuts.start(leaseId)
    first.core.moveOuts.save(leaseId, readMoveOutChoices({}), 'CASH')
    const finish = { refundMethod: 'CASH', roomAfter: 'KOSONG', pin: ownerPin } as const
    await first.core.moveOuts.finish(leaseId, finish)
    work(second, billFor(second, scheduleId, '2026-04'))
    await meet()
    wakeOn('2026-04-20', first, second)
    both(asked, { ...nothing, tooMuch })
    both(({ core }) => core.bills.payers(), [])
  },
)
