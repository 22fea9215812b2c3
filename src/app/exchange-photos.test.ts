/*
 * Plays the exchange of payment photos between phones and a test cloud that can be told to fail. A
 * proof has two halves that travel apart: its row goes with sync, its picture with the pass that
 * follows. A phone notes an upload in the row's uploaded_at, and that note needs another run of
 * sync to reach the others, which is why many tests exchange more than once. `exchange` runs both
 * halves for one phone after another, so the order of its arguments decides who knows what.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { sell } from '../../test/sales'
import { sharedStore, sync } from '../../test/shared-store'
import type { TestApp } from '../../test/store'
import { findRow } from '../db/rows'
import { switchSyncOff } from '../sync/membership/switch-sync'
import { exchangePhotos } from './exchange-photos'

const PUT = 'PUT /api/v1/photos/payment/:id'

/** The smallest things that pass for pictures. */
const jpeg = (last = 0) => Uint8Array.of(0xff, 0xd8, 0xff, 0xda, 0, 0, last)
const png = Uint8Array.of(
  ...[0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a],
  ...[0, 0, 0, 0, 0x49, 0x45, 0x4e, 0x44, 0xae, 0x42, 0x60, 0x82],
)

let store: Awaited<ReturnType<typeof sharedStore>>
let first: TestApp

beforeEach(async () => {
  store = await sharedStore()
  first = store.first
  // The pass that follows its first run of sync is over before a test takes a picture.
  await exchangePhotos(first.app)
})
afterEach(() => void vi.restoreAllMocks())

/**
 * Makes a sale paid by transfer first, since a proof belongs to a payment; returns the proof's id,
 * under which the cloud keeps the picture too.
 */
async function takeProof(phone: TestApp, picture = jpeg()) {
  const { saleId } = sell(phone, { payments: [{ method: 'TRANSFER', amount: 100_000 }] })
  const [tile] = await phone.core.paymentProofs.ofSale(saleId)
  const { paymentId } = tile!
  return phone.core.paymentProofs.save({ saleId, paymentId, picture, source: 'CAMERA' })
}

const proofOf = ({ db }: TestApp, id: string) => findRow(db, 'payment_proofs', id)!
/**
 * Counts attempts, also those that failed, whereas `cloud.photos.ids` shows what the cloud holds.
 */
const uploads = () => store.cloud.received.filter(({ name }) => name.startsWith('PUT'))

/** A run of sync, and the pass that follows it. */
async function exchange(...phones: TestApp[]) {
  for (const phone of phones) {
    await sync(phone)
    await exchangePhotos(phone.app)
  }
}

test('a proof that one phone took opens on the other, until somebody deletes it', async () => {
  const second = await store.join()
  const id = await takeProof(first, png)
  // The first phone goes twice: its first round sends the row and then the picture, its second the
  // note that the picture is up. Only then can the second phone offer the download.
  await exchange(first, first, second)
  expect(await second.core.paymentProofs.proof(id)).toMatchObject({
    picture: null,
    canDownload: true,
    note: expect.stringContaining('Tersimpan juga di server'),
  })
  await second.core.paymentProofs.download(id)
  expect((await second.core.paymentProofs.proof(id)).picture).toEqual(png)

  await second.core.paymentProofs.remove(id)
  // The deletion has to reach the first phone, and the clearing of uploaded_at has to get round as
  // well. Both phones must end at the same version.
  await exchange(second, first, second, first)
  expect(store.cloud.photos.ids).toEqual([])
  for (const phone of [first, second]) {
    expect(proofOf(phone, id)).toMatchObject({ uploaded_at: null, version: 4 })
    expect(await phone.app.phone.files.list('photos')).toEqual([])
  }
  const { cursor } = store.cloud.sync.log()
  await exchange(first, second, first, second)
  // Further rounds write nothing. Otherwise two phones could go on answering each other's changes
  // without end.
  expect(store.cloud.sync.log().cursor).toBe(cursor)
})

const refusal = (status: number, code?: string) => ({ answer: { status, json: { code } } })

// `others` tells whether the photos behind the failing one still go, `retriedAfter` after how many
// minutes it is tried again, null for not at all. Trouble with one photo lets the rest pass; a
// full cloud or a broken connection holds them all back.
test.each([
  ['fails', refusal(500), { others: true, retriedAfter: 10 }],
  ['is refused for good', refusal(413, 'FILE_TOO_LARGE'), { others: true, retriedAfter: null }],
  ['finds the cloud full', refusal(409, 'PHOTO_QUOTA_FULL'), { others: false, retriedAfter: 60 }],
  ['does not arrive', { breaks: 'before' as const }, { others: false, retriedAfter: 1 }],
  ['meets a page to sign in', { answer: { text: '<html>' } }, { others: false, retriedAfter: 1 }],
])('when a photo %s, the others go on or wait', async (_what, fault, { others, retriedAfter }) => {
  const ids = [await takeProof(first), await takeProof(first), await takeProof(first)]
  const [failing, ...after] = ids
  store.cloud.fail(PUT, fault, { about: failing! })
  await exchange(first, first)
  expect(store.cloud.photos.ids).toEqual(others ? after : [])

  const now = performance.now()
  const clock = vi.spyOn(performance, 'now')
  // For a wait of 10 minutes this is 595 seconds after `now`, still too early. The wait began at
  // the failure, shortly before `now`, and the five seconds leave room for that.
  clock.mockReturnValue(now + (retriedAfter ?? 0) * 60_000 - 5_000)
  const tries = uploads().length
  await exchange(first)
  expect(uploads()).toHaveLength(tries)
  // One millisecond past the wait. For a photo refused for good it is 10,000 minutes, nearly a
  // week, and still it must not go.
  clock.mockReturnValue(now + (retriedAfter ?? 10_000) * 60_000 + 1)
  await exchange(first)
  expect(store.cloud.photos.ids.toSorted()).toEqual((retriedAfter ? ids : after).toSorted())
})

test('a pass follows each run of sync, and while one is on its way no other starts', async () => {
  const id = await takeProof(first)
  await sync(first)
  // Nobody called exchangePhotos here: the end of sync started the pass, which is waited for.
  await vi.waitFor(() => expect(store.cloud.photos.ids).toEqual([id]))
  await exchangePhotos(first.app)
  await takeProof(first)
  // The slow upload keeps the pass that sync starts busy while two more are asked for below.
  store.cloud.fail(PUT, { waitMs: 30 })
  await sync(first)
  await Promise.all([exchangePhotos(first.app), exchangePhotos(first.app)])
  // Two photos, two uploads; a pass running beside the other would have sent the second photo
  // again.
  expect(uploads()).toHaveLength(2)
})

test('a photo goes only after its row, and none goes without sync', async () => {
  const id = await takeProof(first)
  await exchangePhotos(first.app)
  // Sync itself runs, but the cloud turns this row away, so the picture has to stay. The function
  // returned lifts the refusal.
  const accept = store.cloud.sync.refuse({ table: 'payment_proofs', reason: 'QUOTA' })
  await exchange(first)
  expect(uploads()).toEqual([])
  accept()
  // With the refusal lifted, only the missing sync can hold the photo back.
  switchSyncOff(first.app.store())
  await exchangePhotos(first.app)
  expect([uploads(), proofOf(first, id).uploaded_at]).toEqual([[], null])
})

test.each([
  ['answers', {}],
  ['answers too late', { breaks: 'after' as const }],
])(
  'a photo that is deleted while the cloud takes it and %s is taken out again',
  async (_what, fault) => {
    const id = await takeProof(first)
    store.cloud.fail(PUT, fault)
    const { cloud } = first.app
    const send = cloud.sendBytes.bind(cloud)
    // `finally` deletes the proof whether the answer came or broke off, and hands on the outcome
    // only when that is done. So the pass hears of its upload when the proof is already gone.
    vi.spyOn(cloud, 'sendBytes').mockImplementationOnce((...request) =>
      send(...request).finally(() => first.core.paymentProofs.remove(id)),
    )
    await exchange(first)
    // The cloud holds a picture whose proof is deleted; the next two rounds have to clear it away.
    expect(store.cloud.photos.ids).toEqual([id])
    await exchange(first, first)
    expect([store.cloud.photos.ids, proofOf(first, id).uploaded_at]).toEqual([[], null])
  },
)

test.each(['before it was sent', 'after it was sent'])(
  'a photo that another phone deleted %s, without a word of that, is gone everywhere',
  async (when) => {
    const second = await store.join()
    const id = await takeProof(first)
    await sync(first, second)
    const steps = [() => exchangePhotos(first.app), () => second.core.paymentProofs.remove(id)]
    if (when.startsWith('before')) steps.reverse()
    for (const step of steps) {
      await step()
      // Keeps the changes on the two phones some milliseconds apart, so that their times differ.
      await new Promise((resolve) => setTimeout(resolve, 3))
    }
    for (let round = 0; round < 3; round++) await exchange(second, first)
    expect(store.cloud.photos.ids).toEqual([])
    expect(proofOf(first, id)).toMatchObject({ deleted_at: expect.any(String), uploaded_at: null })
    // The rows agree in every column, whichever phone acted first.
    expect(proofOf(second, id)).toEqual(proofOf(first, id))
    const { cursor } = store.cloud.sync.log()
    await exchange(first, second)
    expect(store.cloud.sync.log().cursor).toBe(cursor)
  },
)
