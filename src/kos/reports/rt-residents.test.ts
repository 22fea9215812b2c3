/*
 * Runs the neighbourhood list through the core as the screens do: who counts as unreported, when
 * the home view starts to say so, how buildings divide the list and when identity numbers go out.
 * The tests begin with tenantWithBills, whose tenant has room 101 since 1 Jan 2026, and add
 * leases, buildings or staff to it. Today comes from the app clock, which setMoment moves, and the
 * dates expected follow from it, so the order of steps within a test matters.
 */
import { afterEach, expect, test } from 'vitest'
import { setMoment, tenantWithBills } from '../../../test/bills'
import { addBilledLease, newLease } from '../../../test/leases'
import { addRoom } from '../../../test/rooms'
import { activityLog, addLocation, addStaff, signInAs } from '../../../test/store'
import { setAppClock } from '../../db/clock'
import { findRow, updateRow } from '../../db/rows'
import { sharedIds } from '../../db/shared-ids'
import type { Day } from '../../values/days'
import { saveIdentityDoc } from '../identity/identity-docs'
import { validateMoveOutFinish } from '../move-out/finish-move-out'
import { saveKosSettings } from '../settings/kos-settings'
import { rtListPdf } from './rt-residents'

// The clock is shared by the tests here, so a moment set in one would otherwise still hold in the
// next.
afterEach(() => setAppClock(undefined))

test('new residents are due after a day, reported once, and stay reported', async () => {
  const store = await tenantWithBills()
  const { app, core, db, customerId } = store
  // The text is undefined when nobody is due. It respects the days of waiting, while the ids of
  // unreported below ignore them.
  const due = () => core.kosHome.view().house?.rtReportText
  const unreported = () => core.reports.rtResidents().unreportedIds
  // Somebody whose profile another phone never wrote.
  db.execute('DELETE FROM kos_tenant_profiles WHERE customer_id = ?', [customerId])
  const { customerId: newcomer } = addBilledLease(store, addRoom(store, { code: '102' }), {
    start_on: '2026-02-27',
  })
  updateRow(db, 'kos_tenant_profiles', { origin_city: 'Solo' }, 'customer_id = ?', [newcomer])
  // The newcomer moved in today, 27 Feb, and a report is due only after one day: one person is
  // due, while two are unreported.
  expect(due()).toBe('1 penghuni baru belum dilaporkan ke RT')
  expect(unreported()).toEqual([customerId, newcomer])
  core.reports.markRtReported([customerId])
  // The profile was deleted above, so marking has to create it, under the id that sharedIds
  // derives from the customer.
  expect(findRow(db, 'kos_tenant_profiles', sharedIds.tenantProfile(customerId))).toMatchObject({
    customer_id: customerId,
    rt_reported_at: '2026-02-27',
  })
  expect(due()).toBeUndefined()
  setMoment('2026-02-28T03:00:00Z')
  // A day later the limit is 28 Feb less one day, which is the newcomer's first day, and that day
  // itself counts.
  expect(due()).toBe('1 penghuni baru belum dilaporkan ke RT')
  // With two days the limit goes back to 26 Feb, before the newcomer came.
  saveKosSettings(app.store(), { rtReportDays: 2 })
  expect(due()).toBeUndefined()
  // Nobody has to be due to be reported. The newcomer gets today's date, and the first tenant
  // keeps 27 Feb.
  core.reports.markRtReported(unreported())
  expect(core.reports.rtResidents()).toMatchObject({
    unreportedIds: [],
    rows: [
      { details: 'Masuk 1 Jan 2026 · Dilaporkan 27 Feb 2026' },
      { details: 'Asal Solo · Masuk 27 Feb 2026 · Dilaporkan 28 Feb 2026' },
    ],
  })
  // One entry for each call with the number of people, not one for each person.
  expect(activityLog(store, { action: 'KOS_RT_REPORTED' })).toMatchObject([
    { after: { count: 1 } },
    { after: { count: 1 } },
  ])
})

test('who has left the house is new when they come back, and not when they only change rooms', async () => {
  const store = await tenantWithBills()
  const { core, customerId } = store
  // A whole move-out in the order it needs: notice, start, save, finish. The choices that start
  // hands out are what save takes back.
  const leaves = (leaseId: string) => {
    core.leases.giveNotice(leaseId, '2026-02-27')
    const { choices } = core.moveOuts.start(leaseId)
    core.moveOuts.save(leaseId, choices, 'CASH')
    validateMoveOutFinish(store.app.store(), leaseId, { refundMethod: 'CASH', roomAfter: 'KOSONG' })
  }
  const moveIn = (startOn: Day) =>
    core.leases.create(newLease(addRoom(store, { code: startOn }), { customerId, startOn })).leaseId
  core.reports.markRtReported([customerId])
  // The second lease begins before the first one ends, so the tenant is never without a room and
  // the earlier report still holds.
  const second = moveIn('2026-02-27')
  leaves(store.leaseId)
  expect(core.reports.rtResidents().unreportedIds).toEqual([])
  // Now the last room is given up. The return in May begins a new stay, for which the report of
  // February no longer counts.
  leaves(second)
  setMoment('2026-05-01T03:00:00Z')
  moveIn('2026-05-01')
  expect(core.reports.rtResidents().unreportedIds).toEqual([customerId])
})

test('each building has a list for the head of its own neighbourhood', async () => {
  const store = await tenantWithBills()
  const { core, customerId } = store
  const there = addLocation(store, { name: 'Melati 2' })
  const lease = { start_on: '2026-02-27' }
  const room = addRoom(store, { code: '201', location_id: there })
  const { customerId: other } = addBilledLease(store, room, lease)
  // Who rents a room in both lives in both.
  addBilledLease(store, addRoom(store, { code: '202', location_id: there }), {
    ...lease,
    customer_id: customerId,
  })
  // Gives the people shown, the unreported among them, and the labels of the buildings, which
  // count their own people whichever building is chosen.
  const shown = (building?: string) => {
    const { rows, buildings, unreportedIds } = core.reports.rtResidents(building)
    return [rows.map((row) => row.customerId), unreportedIds, buildings.map(({ label }) => label)]
  }
  // Without a choice the first building is shown. The tenant with rooms in both counts in each
  // label, so 1 and 2 add up to more than the two people there are.
  expect(shown()).toEqual([
    [customerId],
    [customerId],
    ['Toko Utama (1 belum)', 'Melati 2 (2 belum)'],
  ])
  expect(shown(there)[0]).toEqual([other, customerId])
  const text = await core.reports.rtListText(false, there)
  expect(text).toMatch(/^Daftar penghuni Kos Melati · Melati 2 per 27 Feb 2026\n\n1. Kamar 201/)
  expect(text).not.toContain('Kamar 101')
  // A report belongs to the person and not to the building, so marking takes this tenant off the
  // second building's unreported as well.
  core.reports.markRtReported([customerId])
  expect(shown(there)[1]).toEqual([other])
})

test('the list has identity numbers only where they are asked for and allowed', async () => {
  const store = await tenantWithBills()
  const { app, core, db, customerId } = store
  await saveIdentityDoc(app.store(), customerId, { nik: '3171000000000001' })
  updateRow(db, 'customers', { phone: '081200001111' }, 'id = ?', [customerId])
  const person = '1. Kamar 101 · Sari Wijaya'
  // The identity number is stored by now, but stays out because it was not asked for.
  expect(await core.reports.rtListText(false)).toBe(
    `Daftar penghuni Kos Melati per 27 Feb 2026\n\n${person} · 081200001111 · masuk 1 Jan 2026`,
  )
  expect(await core.reports.rtListText(true)).toContain(`${person} · NIK 3171000000000001 · 0812`)
  expect(await rtListPdf(app.store(), true)).toMatchObject({
    subject: 'Daftar penghuni',
    file: { name: 'daftar-penghuni-rt.pdf' },
  })
  // Looking at the list opens no card.
  const opened = activityLog(store, { action: 'KTP_VIEW' }).length
  core.reports.rtResidents()
  expect(activityLog(store, { action: 'KTP_VIEW' })).toHaveLength(opened)

  // This role may see customers, but neither open sensitive data nor manage anybody.
  const permissions_json = JSON.stringify(['customers.view'])
  updateRow(db, 'roles', { permissions_json }, "system_role = 'CASHIER'", [])
  signInAs(store, addStaff(store, 'CASHIER'))
  expect(core.reports.rtResidents()).toMatchObject({ canIncludeNik: false, unreportedIds: [] })
  // Asking for numbers without the permission is no error: the list comes without them. The phone
  // number is gone too, so the move-in date follows the name directly.
  expect(await core.reports.rtListText(true)).toContain(`${person} · masuk`)
  expect(() => core.reports.markRtReported([customerId])).toThrow('Anda tidak memiliki akses')
})
