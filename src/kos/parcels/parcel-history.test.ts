/*
 * Checks that two phones which changed the same parcel apart from each other agree on it after
 * syncing. Each test acts on both phones before they sync and moves the clock on, so that the
 * phone that knows less has the newer row. What is expected then follows from the trail of log
 * entries, not from the newest row alone. onBoth does the syncing and the comparing.
 */
import { afterEach, expect, test } from 'vitest'
import { setMoment } from '../../../test/bills'
import { addBilledLease } from '../../../test/leases'
import { addRoom } from '../../../test/rooms'
import { sharedStore, sync } from '../../../test/shared-store'
import type { TestApp } from '../../../test/store'
import { setAppClock } from '../../db/clock'
import { updateComfortSettings } from '../settings/comfort-settings'
import { changePackageRecipient } from './change-recipient'
import { recordPackageClaim, resolvePackageClaim } from './claims'
import { recordHandOut } from './hand-out'
import { recordPackage } from './intake'
import { unlockPackage, verifyPickupCode } from './pickup-code'

// The clock is shared by the whole module, so a moment left standing would leak into the next
// test.
afterEach(() => setAppClock(undefined))

/**
 * The second phone joins only after the first has booked and synced the parcel, so both start from
 * the same one.
 */
async function parcelOnTwoPhones() {
  const { first, join, cloud } = await sharedStore()
  setMoment('2026-02-27T03:00:00Z')
  const [room, other] = [addRoom(first), addRoom(first)] as const
  for (const unitId of [room, other]) addBilledLease(first, unitId, { start_on: '2026-01-01' })
  // Without this setting codOf refuses the LANGSUNG mode below.
  updateComfortSettings(first.app.store(), { codAdvance: true })
  // Called directly because receivePackage would ask for a picture of a BARANG.
  const id = recordPackage(first.app.store(), {
    kind: 'BARANG',
    recipientName: 'Sari',
    unitId: room,
    customerId: null,
    courier: 'JNE',
    shelf: '',
    awb: '',
    codIdr: 50_000,
    codMode: 'LANGSUNG',
  })
  await sync(first, first)
  const second = await join()
  // Several rounds, because a phone that corrects a parcel after a sync has to send that
  // correction on as well.
  const onBoth = async (...phones: TestApp[]) => {
    for (let round = 0; round < 3; round++) await sync(...phones)
    expect(parcelOf(second)).toEqual(parcelOf(first))
    // Two more rounds must leave the cursor where it is: phones that agree have nothing left to
    // send, and do not go on correcting each other.
    const { cursor } = cloud.sync.log()
    for (let round = 0; round < 2; round++) await sync(...phones)
    expect(cloud.sync.log().cursor).toBe(cursor)
    return parcelOf(first)
  }
  return { first, second, id, room, other, onBoth }
}

/**
 * Leaves out the two columns that count writes, which may differ between phones that hold the same
 * parcel.
 */
const parcelOf = ({ db }: TestApp) => {
  const { updated_at, version, ...parcel } = db.selectOne('SELECT * FROM kos_packages')!
  return parcel
}

const codeOf = ({ db }: TestApp) =>
  db.selectOne<{ pickup_code: string }>('SELECT pickup_code FROM kos_packages')!.pickup_code

const handOut = (phone: TestApp, id: string) =>
  recordHandOut(phone.app.store(), id, { mode: 'CODE', code: codeOf(phone) })

const salesOf = ({ db }: TestApp) => db.select("SELECT id FROM sales WHERE status = 'COMPLETED'")

test('a parcel that was handed out does not wait again, and is paid once', async () => {
  const { first, second, id, other, onBoth } = await parcelOnTwoPhones()
  handOut(first, id)
  const fetched = parcelOf(first)
  setMoment('2026-02-27T04:00:00Z')
  // This phone has not heard that the parcel was fetched an hour earlier, so its row is newer but
  // wrong.
  changePackageRecipient(second.app.store(), id, { unitId: other })
  // The late move may leave a code of its own on the row, so the code is not compared; the room
  // has to be the former one again.
  const { pickup_code, ...parcel } = await onBoth(first, second)
  expect(fetched).toMatchObject(parcel)
  expect(salesOf(second)).toHaveLength(1)
})

test('two phones that both gave it away sell its advance once, and once more when it comes back', async () => {
  const { first, second, id, room, other, onBoth } = await parcelOnTwoPhones()
  handOut(first, id)
  handOut(second, id)
  await onBoth(first, second)
  expect(salesOf(second)).toHaveLength(1)
  recordPackageClaim(second.app.store(), id)
  resolvePackageClaim(second.app.store(), id, 'TERTUKAR', other)
  // Read after the claim is settled, since the move to another room brings a new code.
  const code = codeOf(second)
  // Who has not heard of it notes a wrong code.
  setMoment('2026-02-27T04:00:00Z')
  // Makes the row of the first phone the newer one, though it still says that the parcel was
  // handed out.
  recordPackageClaim(first.app.store(), id)
  expect(await onBoth(second, first)).toMatchObject({
    status: 'MENUNGGU',
    unit_id: other,
    pickup_code: code,
    picked_at: null,
  })
  // Makes sure that the unit_id matched above really is a change of room.
  expect(room).not.toBe(other)
  handOut(first, id)
  // One sale for the first hand-out, however many phones noted it, and one for the hand-out after
  // the return.
  expect(salesOf(first)).toHaveLength(2)
})

test('a parcel that is locked, opened or moved stays so, whoever types a wrong code', async () => {
  const { first, second, id, other, onBoth } = await parcelOnTwoPhones()
  // Any code but the right one will do, so it steps aside when the right one happens to be 0000.
  const wrong = codeOf(first) === '0000' ? '1111' : '0000'
  const mistype = ({ app }: TestApp) => verifyPickupCode(app.store(), id, wrong)
  for (let count = 0; count < 5; count++) mistype(first)
  setMoment('2026-02-27T04:00:00Z')
  // The second phone still sees an open parcel and writes the newer row; taken alone, that row
  // would undo the lock.
  mistype(second)
  expect(await onBoth(first, second)).toMatchObject({ status: 'TERKUNCI' })

  unlockPackage(first.app.store(), id)
  changePackageRecipient(first.app.store(), id, { unitId: other })
  const moved = parcelOf(first)
  setMoment('2026-02-27T05:00:00Z')
  recordPackageClaim(second.app.store(), id)
  const { claim_note } = parcelOf(second)
  // The note is expected from the second phone, because no log entry restores it. All else must be
  // as the first phone left it.
  expect(await onBoth(first, second)).toEqual({ ...moved, claim_note })
})
