/*
 * Tests the photos of room types through the core, and the shared photo storage below it directly.
 * A photo lives in three places: a file on the phone, a row in kos_photos and an id in the list of
 * its type. The tests compare these after successes, refusals and failures, since a failed step
 * must leave none of them behind.
 */
import { expect, test } from 'vitest'
import { addStaff, signInAs, type TestApp, testStore } from '../../../test/store'
import { setAppClock } from '../../db/clock'
import type { Row } from '../../db/schema/tables'
import { sha256Hex } from '../../values/hash'
import { insertKosPhoto, saveKosPhoto } from '../photos/kos-photos'

const MB = 1024 * 1024

/** The smallest thing that passes for a JPEG, with a comment of the camera. */
const picture = (size = 20) => {
  // A new array is filled with zeros, so the bytes after the header need no setting. The size must
  // be at least the 12 header bytes, or set throws.
  const bytes = new Uint8Array(size)
  bytes.set([0xff, 0xd8, 0xff, 0xfe, 0, 6, 0x42, 0x4f, 0x47, 0x52, 0xff, 0xda])
  return bytes
}
/**
 * What should be left of the default picture: the 8 bytes of the comment are gone, so 12 of the 20
 * remain.
 */
const cleanPicture = Uint8Array.from([0xff, 0xd8, 0xff, 0xda, ...Array(8).fill(0)])

/**
 * addType can be called again for a second type with the same name; typeId is that of the first.
 */
async function storeWithType() {
  const store = await testStore()
  const addType = () => store.core.roomTypes.save({ name: 'Deluxe', prices: { 1: 1 } })
  return {
    ...store,
    addType,
    typeId: addType(),
    files: () => store.app.phone.files.list('kos_photos'),
  }
}

const photos = ({ db }: TestApp) => db.select<Row<'kos_photos'>>('SELECT * FROM kos_photos')

test('stores a picture without what the camera noted in it', async () => {
  const store = await storeWithType()
  const { roomTypes } = store.core
  const id = await roomTypes.addPhoto(store.typeId, picture())
  expect(roomTypes.form(store.typeId).photoIds).toEqual([id])
  expect(await roomTypes.photo(id)).toEqual(cleanPicture)
  // Size and hash describe the cleaned picture, not the one handed in: 12 bytes instead of 20.
  expect(photos(store)).toMatchObject([
    {
      id,
      owner_type: 'UNIT_TYPE',
      owner_id: store.typeId,
      cloud: 1,
      show_on_link: 1,
      bytes: 12,
      sha256: sha256Hex(cleanPicture),
      purge_at: null,
    },
  ])
})

test('takes six photos and leaves no file of a seventh', async () => {
  const store = await storeWithType()
  const add = (photo = picture()) => store.core.roomTypes.addPhoto(store.typeId, photo)
  for (let count = 0; count < 6; count++) await add()
  await expect(add()).rejects.toThrow('Paling banyak 6 foto per jenis kamar')
  // The type is full by now, yet these three get a message about the picture itself: the picture
  // is checked before the photos of the type are counted.
  await expect(add(new Uint8Array())).rejects.toThrow('Foto kosong')
  await expect(add(picture(8 * MB + 1))).rejects.toThrow('Foto terlalu besar (maks. 8 MB)')
  await expect(add(new Uint8Array(99))).rejects.toThrow('Gambar ini tidak bisa dibaca')
  expect(await store.files()).toHaveLength(6)
  expect(photos(store)).toHaveLength(6)
  // Exactly 8 MB is still accepted. It goes to a new type because the first has no place left.
  await store.core.roomTypes.addPhoto(store.addType(), picture(8 * MB))

  signInAs(store, addStaff(store, 'CASHIER'))
  await expect(add()).rejects.toThrow('tidak memiliki akses')
})

test('removes only photos of that type', async () => {
  const store = await storeWithType()
  const { db, core, typeId } = store
  const add = (id: string) => core.roomTypes.addPhoto(id, picture())
  // Added one after another, since the order of the ids is checked below.
  const [first, second, third] = [await add(typeId), await add(typeId), await add(typeId)]
  const otherType = store.addType()
  const foreign = await add(otherType)

  // A photo of another type is left alone without an error, and so is one that was removed before:
  // version 2 shows that the second removal did not write the row again.
  await core.roomTypes.removePhoto(typeId, foreign)
  await core.roomTypes.removePhoto(typeId, second)
  await core.roomTypes.removePhoto(typeId, second)
  expect(core.roomTypes.form(typeId).photoIds).toEqual([first, third])
  expect(core.roomTypes.form(otherType).photoIds).toEqual([foreign])
  expect(photos(store).filter(({ deleted_at }) => deleted_at)).toMatchObject([
    { id: second, version: 2 },
  ])
  expect((await store.files()).map(({ name }) => name).sort()).toEqual(
    [first, third, foreign].map((id) => `${id}.jpg`).sort(),
  )

  // Once the type is deleted its photos can still be removed, but none can be added.
  db.execute("UPDATE kos_unit_types SET deleted_at = '2026-01-01'")
  await core.roomTypes.removePhoto(typeId, first)
  await expect(add(typeId)).rejects.toThrow('Jenis kamar tidak ditemukan')
})

test('several photos are kept together or not at all, and there may be none', async () => {
  const { app, files } = await storeWithType()
  // keep stands for the database work that saveKosPhoto runs after writing the files; by default
  // it returns the number of photos.
  const save = (pictures: Uint8Array[], keep = async (count: number) => count) =>
    saveKosPhoto(app.phone.files, pictures, (photos) => keep(photos.length))
  const refuse = async () => {
    throw new Error('Kamar sudah dihapus')
  }
  await expect(save([picture(), picture()], refuse)).rejects.toThrow('Kamar sudah dihapus')
  await expect(save([picture(), new Uint8Array()])).rejects.toThrow('Foto kosong')

  const { write } = app.phone.files
  // The first file goes through. For the second the folder already holds one, so the write fails
  // halfway and the first file has to be taken away again.
  app.phone.files.write = async (path, content) => {
    if ((await files()).length === 1) throw new Error('Penyimpanan penuh')
    return write(path, content)
  }
  await expect(save([picture(), picture()])).rejects.toThrow('Penyimpanan penuh')
  expect(await files()).toEqual([])
  // The failing write is still in place, but a single picture finds an empty folder and passes.
  expect([await save([]), await save([picture()])]).toEqual([0, 1])
})

test('only room-type photos are open to everybody', async () => {
  const { app, core, db } = await testStore()
  // The file is really there on this phone, so the null below comes from the owner type and not
  // from a missing file.
  const contract = await saveKosPhoto(app.phone.files, [picture()], ([photo]) => {
    insertKosPhoto(db, photo!, { owner_type: 'LEASE_DOC', owner_id: 'x' })
    return photo!.id
  })
  expect(await core.roomTypes.photo(contract)).toBeNull()
})

// Thirteen months are added to the day in Jakarta, and the result is midnight there, 17:00 UTC on
// the day before. 31 January leads to 31 February 2027, which rolls over to 3 March. 20:00 UTC on
// 5 March is already 03:00 on the 6th, which gives 6 April.
test.each([
  ['2026-01-31T03:00:00Z', '2027-03-02T17:00:00.000Z'], // no 31 February
  ['2026-03-05T20:00:00Z', '2027-04-05T17:00:00.000Z'], // the 6th in Jakarta
])('a meter photo of %s may go after %s', async (now, purge_at) => {
  const store = await testStore()
  // Must come before the save, as the purge date is worked out from this clock.
  setAppClock(() => new Date(now))
  await saveKosPhoto(store.app.phone.files, [picture()], ([photo]) =>
    insertKosPhoto(store.db, photo!, { owner_type: 'METER', owner_id: 'x', kind: 'LISTRIK' }),
  )
  expect(photos(store)).toMatchObject([{ purge_at, cloud: 0, show_on_link: 0, keep: 0 }])
})
