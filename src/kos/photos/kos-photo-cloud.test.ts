/*
 * Checks which photos reach the cloud, who sends them and when the traffic ends, with one or two
 * test phones against a shared test store. Photos are taken through saveKosPhoto and
 * insertKosPhoto as in the app, then exchange runs whole rounds of row sync and photo exchange.
 * The tests read the outcome from the requests the cloud received, the ids it holds and the rows
 * on the phones.
 */
import { expect, test } from 'vitest'
import { sharedStore, sync } from '../../../test/shared-store'
import type { TestApp } from '../../../test/store'
import { exchangePhotos } from '../../app/exchange-photos'
import { nowIso } from '../../db/clock'
import { changeRow, findRow } from '../../db/rows'
import { insertKosPhoto, type PhotoOwnerType, saveKosPhoto } from './kos-photos'

const jpeg = Uint8Array.of(0xff, 0xd8, 0xff, 0xda, 0, 0)

const take = (
  { app, db }: TestApp,
  owner_type: PhotoOwnerType,
  more: { kind?: string; cloud?: number } = {},
) =>
  saveKosPhoto(app.phone.files, [jpeg], ([photo]) => {
    insertKosPhoto(db, photo!, { owner_type, owner_id: 'x', ...more })
    return photo!.id
  })

const photoOf = ({ db }: TestApp, id: string) => findRow(db, 'kos_photos', id)!

/**
 * Phones take their turns one after another, and a phone passed three times gets three full
 * rounds.
 */
async function exchange(...phones: TestApp[]) {
  for (const phone of phones) {
    await sync(phone)
    await exchangePhotos(phone.app)
  }
}

test('what a tenant may be shown goes to the cloud and leaves it, the rest stays here', async () => {
  const { cloud, first } = await sharedStore()
  // Neither is marked: METER isn't among the marked types, and a PACKAGE photo is only with the
  // kind LABEL.
  const staying = [await take(first, 'METER'), await take(first, 'PACKAGE', { kind: 'TTD' })]
  // EMERGENCY_INFO brings its own mark, as marking passes over that type; the other three start
  // without one.
  const going = [
    await take(first, 'EMERGENCY_INFO', { cloud: 1 }),
    await take(first, 'INSPECTION_ITEM'),
    await take(first, 'SIGNATURE'),
    await take(first, 'PACKAGE', { kind: 'LABEL' }),
  ]
  await exchange(first, first, first)
  expect(cloud.photos.ids.toSorted()).toEqual(going.toSorted())
  expect(staying.map((id) => photoOf(first, id))).toMatchObject([{ cloud: 0 }, { cloud: 0 }])
  expect(cloud.received.map(({ name }) => name)).toContain(
    `PUT /api/v1/kos/emergency-photos/${going[0]}`,
  )

  for (const id of going) {
    changeRow(first.db, 'kos_photos', photoOf(first, id), { deleted_at: nowIso() })
  }
  await exchange(first)
  expect(cloud.photos.ids).toEqual([])
  // The rows outlive their pictures, and an empty uploaded_at tells that the cloud no longer has
  // them.
  expect(going.map((id) => photoOf(first, id).uploaded_at)).toEqual(Array(4).fill(null))
})

test('only the phone with the picture sends it, and phones that mark the same one fall silent', async () => {
  const { cloud, first, join } = await sharedStore()
  const id = await take(first, 'SIGNATURE')
  // Before anybody had marked it, the row came to the other phone.
  await sync(first)
  const second = await join()
  // The phone without the picture goes first, so it can mark the row before the owner does.
  for (let round = 0; round < 3; round++) await exchange(second, first)
  const sent = cloud.received.filter(({ name }) => name.startsWith('PUT'))
  expect(sent.map(({ name }) => name)).toEqual([`PUT /api/v1/photos/kos/${id}`])
  expect(photoOf(second, id)).toEqual(photoOf(first, id))
  expect(photoOf(first, id)).toMatchObject({ cloud: 1, uploaded_at: expect.any(String) })
  // An unmoved cursor after one more round shows that neither phone wrote its mark again.
  const { cursor } = cloud.sync.log()
  await exchange(first, second)
  expect(cloud.sync.log().cursor).toBe(cursor)
})
