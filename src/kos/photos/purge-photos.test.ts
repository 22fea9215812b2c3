/*
 * Moves the app clock past the end of a meter photo's time and checks which files
 * purgeExpiredKosPhotos removes. Rows are compared with files throughout, since the purge takes
 * only the files.
 */
import { afterEach, expect, test } from 'vitest'
import { testStore } from '../../../test/store'
import { nowIso, setAppClock } from '../../db/clock'
import { updateRow } from '../../db/rows'
import { insertKosPhoto, kosPhotoPath, saveKosPhoto } from './kos-photos'
import { purgeExpiredKosPhotos } from './purge-photos'

// A clock left set would leak into the next test.
afterEach(() => setAppClock(undefined))

test('pictures leave the phone when their time is over, unless somebody keeps them', async () => {
  const { app, db } = await testStore()
  const { files } = app.phone
  setAppClock(() => new Date('2026-03-05T03:00:00Z'))
  const add = (owner_type: 'METER' | 'LEASE_DOC') =>
    saveKosPhoto(files, [Uint8Array.from([0xff, 0xd8, 0xff, 0xda, 0, 0])], ([photo]) => {
      insertKosPhoto(db, photo!, { owner_type, owner_id: 'x' })
      return photo!.id
    })
  const [meter, kept, contract] = [await add('METER'), await add('METER'), await add('LEASE_DOC')]
  // keep = 1 outweighs a purge date that has passed, but not a deletion.
  updateRow(db, 'kos_photos', { keep: 1 }, 'id = ?', [kept])
  const left = async () => (await files.list('kos_photos')).map(({ name }) => `kos_photos/${name}`)

  // Taken on 5 March 2026, the photos expire at local midnight on 5 April 2027. That is 17:00 UTC
  // the day before, so the two clocks stand a minute on either side.
  setAppClock(() => new Date('2027-04-04T16:59:00Z'))
  expect(await purgeExpiredKosPhotos(app)).toBe(0)
  setAppClock(() => new Date('2027-04-04T17:01:00Z'))
  expect(await purgeExpiredKosPhotos(app)).toBe(1)
  expect((await left()).sort()).toEqual([kept, contract].map(kosPhotoPath).sort())
  expect(db.select('SELECT id FROM kos_photos WHERE id = ?', [meter])).toHaveLength(1)
  // The row still counts as expired, but its file is gone and only removed files are counted.
  expect(await purgeExpiredKosPhotos(app)).toBe(0)

  // As another phone does it, which can't remove the picture here.
  updateRow(db, 'kos_photos', { deleted_at: nowIso() }, 'id = ?', [contract])
  expect(await purgeExpiredKosPhotos(app)).toBe(1)
  expect(await left()).toEqual([kosPhotoPath(kept)])
})
