/*
 * Checks how a job, the stored switches and the permissions of a role combine into what somebody
 * may do. The first and third test write entries and read the rights or the stored JSON back; the
 * others go through the core as the screens would, signing in as staff to see what is refused.
 */
import { expect, test } from 'vitest'
import { billOf, pay, tenantWithBills } from '../../../test/bills'
import { addStaff, signInAs, testStore } from '../../../test/store'
import { recordExpense } from '../../backoffice/accounts/expenses'
import { findRow, updateRow } from '../../db/rows'
import { changeSetting } from '../../store/settings'
import { updateComfortSettings } from '../settings/comfort-settings'
import { writeTicketReport } from '../tickets/report-ticket'
import {
  mayReceivePackages,
  setStaffRights,
  staffHasGatePrintRight,
  staffHasGateRight,
  staffJob,
} from './staff-jobs'

// Each row holds the stored entry, the job expected from it and the rights. An unknown job falls
// back to PENJAGA. TEKNISI gets no parcels in spite of packages: true, because the job is asked
// first, while a stored gatePrint: true does lift the limit of SATPAM.
test.each([
  // Damaged values count as absent; only a plain false takes parcels away.
  [{}, 'PENJAGA', { packages: true, gate: true, print: true }],
  [
    { job: 'ADMIN', gate: 'false', packages: null },
    'PENJAGA',
    { packages: true, gate: true, print: true },
  ],
  [{ job: 'SATPAM' }, 'SATPAM', { packages: true, gate: true, print: false }],
  [
    { job: 'SATPAM', gatePrint: true, packages: false },
    'SATPAM',
    { packages: false, gate: true, print: true },
  ],
  [{ job: 'TEKNISI', packages: true }, 'TEKNISI', { packages: false, gate: false, print: false }],
])('staff with %j work as %s', async (entry, job, rights) => {
  const app = await testStore()
  const userId = addStaff(app, 'PETUGAS')
  updateComfortSettings(app.app.store(), { staff: { [userId]: entry } })
  signInAs(app, userId)
  // Fetched after signing in, because the rights below are read from this store's session and must
  // be those of the staff member, not of the owner who wrote the entry.
  const store = app.app.store()
  expect(staffJob(store)).toBe(job)
  expect({
    packages: mayReceivePackages(store),
    gate: staffHasGateRight(app.db, store.session),
    print: staffHasGatePrintRight(app.db, store.session),
  }).toEqual(rights)
})

test('a caretaker takes cash and nothing else, others only where their role lets them', async () => {
  const house = await tenantWithBills()
  const { core, db, bills } = house
  const [january, february] = bills as [string, string]
  const userId = addStaff(house, 'PETUGAS')
  signInAs(house, userId)
  expect(core.bills.detail(january).canReceive).toBe(true)
  expect(core.bills.payForm({ invoiceId: january }).methods).toMatchObject([{ code: 'CASH' }])
  // The form above offers CASH alone, and the payment itself refuses a transfer too, so the rule
  // doesn't depend on the form.
  expect(() => pay(house, { invoiceIds: [january], method: 'TRANSFER' })).toThrow('hanya menerima')
  pay(house, { invoiceIds: [january] })
  expect(billOf(house, january).status).toBe('PAID')

  // In a house with shifts they open their own one, and close it.
  core.handover.handOverCash({
    ...core.kosHome.view().house!.cashInHand!,
    countedCash: 1_000_000,
    note: '',
  })
  changeSetting(db, 'kos', { autoCash: false })
  // With autoCash off a payment needs an open shift, so the same kind of payment that went through
  // for January fails until openShift.
  expect(() => pay(house, { invoiceIds: [february] })).toThrow('Buka shift')
  core.cash.openShift(0)
  pay(house, { invoiceIds: [february], amountIdr: 400_000 })

  // Whoever takes it hands all of it over, and spends nothing.
  const ticketId = writeTicketReport(house.app.store(), {
    unitId: findRow(db, 'kos_leases', house.leaseId)!.unit_id,
    area: 'KAMAR',
    category: 'AIR',
    urgency: 'BIASA',
    note: '',
  })
  // Kept as functions so that each runs inside its own expect. The ticket exists already, so
  // addCost fails for lack of access and not for a missing ticket.
  const waysToSpend = [
    () => core.cash.recordShiftCash({ type: 'OUT', amount: 100_000, reason: 'beli sapu' }),
    () => core.tickets.addCost(ticketId, { amountIdr: 100_000, mode: 'KOS', reason: '' }),
    () => recordExpense(house.app.store(), { amount: 100_000, category: 'Gas' }),
  ]
  for (const spend of waysToSpend) expect(spend).toThrow('tidak memiliki akses')
  // The shift opened with 0 and took 400_000; the three refused attempts have left that sum alone.
  expect(core.cash.shift().shift).toMatchObject({ canMoveCash: false, expectedCash: 400_000 })

  // February was paid only in part, so it stays payable. What the two jobs take away is the
  // person's right to receive, which is why isPayable and canReceive differ.
  for (const job of ['SATPAM', 'TEKNISI']) {
    changeSetting(db, 'kos_comfort', { staff: { [userId]: { job } } })
    expect(core.bills.detail(february)).toMatchObject({ isPayable: true, canReceive: false })
    expect(() => pay(house, { invoiceIds: [february] })).toThrow('tidak memiliki akses')
    expect(() => core.cash.openShift(0)).toThrow('tidak memiliki akses')
  }
  // The entry still says TEKNISI from the last round, so canReceive turns true through the
  // permissions of the role alone.
  const { role_id } = findRow(db, 'users', userId)!
  const permissions_json = JSON.stringify(['services.operate', 'sales.checkout'])
  updateRow(db, 'roles', { permissions_json }, 'id = ?', [role_id])
  signInAs(house, userId)
  expect(core.bills.detail(february).canReceive).toBe(true)
})

test('a right that is switched leaves the others alone, and an owner has no job', async () => {
  const app = await testStore()
  const store = app.app.store()
  const guard = addStaff(app, 'PETUGAS')
  updateComfortSettings(store, { staff: { [guard]: { gatePrint: true }, other: { gate: true } } })
  // Each call gives only some keys. The guard ends up with gatePrint from the first write, job
  // from this call and packages from the next.
  setStaffRights(store, guard, { job: 'SATPAM' })
  setStaffRights(store, guard, { packages: false })
  setStaffRights(store, app.ownerId, { job: 'TEKNISI', gate: false })
  expect(() => setStaffRights(store, guard, { job: 'ADMIN' })).toThrow('Pilih jabatan')
  // The store belongs to the owner. TEKNISI is stored for them but gives no job, whereas the
  // stored gate: false does count, as a plain boolean comes before any job.
  expect(staffJob(store)).toBeUndefined()
  expect(staffHasGateRight(app.db, store.session)).toBe(false)

  // Reads the setting as it was written, because the rights functions would fill in defaults and
  // hide a lost or added key. The refused ADMIN must have left no trace in it.
  const { staff } = JSON.parse(
    app.db.selectOne<{ value: string }>(
      "SELECT value_json AS value FROM settings WHERE key = 'kos_comfort'",
    )!.value,
  )
  expect(staff).toEqual({
    [guard]: { gatePrint: true, job: 'SATPAM', packages: false },
    other: { gate: true },
    [app.ownerId]: { job: 'TEKNISI', gate: false },
  })
})

test('the page shows everybody who works here, with the defaults of their job', async () => {
  const app = await testStore()
  const guard = addStaff(app, 'PETUGAS', { name: 'Budi' })
  addStaff(app, 'PETUGAS', { name: 'Mantan', active: 0 })
  app.core.staffJobs.setRights(guard, { job: 'TEKNISI' })
  // Budi comes before Sari by name, and the inactive Mantan is left out. toEqual ignores keys that
  // are undefined, so the owner's row needs no packagesHint.
  expect(app.core.staffJobs.page()).toEqual([
    {
      id: guard,
      name: 'Budi',
      job: 'TEKNISI',
      details: 'Gangguan yang ditugaskan',
      packages: true,
      packagesHint: 'Tidak berlaku selama menjadi teknisi.',
      gate: false,
    },
    {
      id: app.ownerId,
      name: 'Sari Dewi',
      job: undefined,
      details: 'Pemilik',
      packages: true,
      gate: true,
    },
  ])
  signInAs(app, guard)
  expect(() => app.core.staffJobs.page()).toThrow('tidak memiliki akses')
})
