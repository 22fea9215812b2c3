/*
 * Takes photos of an old contract through adding, listing and reading, then through the refusals:
 * an unknown lease, a picture that this phone lacks, and a staff member without the permission.
 * The steps share one store and build on each other, so their order matters.
 */
import { expect, test } from 'vitest'
import { addLease, addRoom } from '../../../test/rooms'
import { addStaff, signInAs, testStore } from '../../../test/store'
import type { Row } from '../../db/schema/tables'

/** The smallest thing that passes for a JPEG. */
const picture = Uint8Array.from([0xff, 0xd8, 0xff, 0xda, 0, 0])

test('photos of an old contract stay with its lease, for who manages leases', async () => {
  const app = await testStore()
  const { leases, oldContracts } = app.core
  const lease = addLease(app, addRoom(app))
  expect(leases.page(lease).oldContractPhotos).toEqual([])
  const ids = [
    await oldContracts.addPhoto(lease, picture),
    await oldContracts.addPhoto(lease, picture),
  ]
  // The ids come back in the order of adding.
  expect(leases.page(lease).oldContractPhotos).toEqual(ids)
  expect(await oldContracts.photo(ids[0]!)).toEqual(picture)
  expect(app.db.select<Row<'kos_photos'>>('SELECT * FROM kos_photos')[0]).toMatchObject({
    owner_type: 'LEASE_DOC',
    owner_id: lease,
    kind: 'KONTRAK_LAMA',
    cloud: 1,
    show_on_link: 0,
    purge_at: null,
    version: 1,
  })

  await expect(oldContracts.addPhoto('gone', picture)).rejects.toThrow('Kontrak tidak ditemukan')
  // Still two files: the refused third picture left none behind.
  expect(await app.app.phone.files.list('kos_photos')).toHaveLength(2)
  // The picture was taken on another phone.
  await app.app.phone.files.remove(`kos_photos/${ids[1]}.jpg`)
  expect(await oldContracts.photo(ids[1]!)).toBeNull()

  signInAs(app, addStaff(app, 'PETUGAS'))
  // The lease page still opens for this person and just gets null for the photos, while reading or
  // adding one directly throws.
  expect(leases.page(lease).oldContractPhotos).toBeNull()
  await expect(oldContracts.photo(ids[0]!)).rejects.toThrow('Anda tidak memiliki akses')
  await expect(oldContracts.addPhoto(lease, picture)).rejects.toThrow('Anda tidak memiliki akses')
})
