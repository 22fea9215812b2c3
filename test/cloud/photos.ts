/*
 * Keeps uploaded pictures in memory under the store, the table and the id of their row. An upload
 * is checked against its row in the store's sync log, so the row has to be synced before the
 * picture is sent. Reading and deleting build the same key from the caller's token, which keeps
 * each store to its own pictures.
 */
import type { Accounts } from './accounts'
import { type CloudCall, type CloudCalls, Refusal } from './stand-in'
import type { Sync } from './sync'

type PhotoTable = 'payment_proofs' | 'kos_photos'

/**
 * A picture of exactly this size still passes.
 */
const MAX_BYTES = 8 * 1024 * 1024

/** The pictures that phones hand over, each under the id of its row. */
export class Photos {
  /** No room is left for another one. */
  isFull = false
  readonly calls: CloudCalls
  readonly #accounts: Accounts
  readonly #sync: Sync
  /**
   * A Map keeps the order of insertion, on which `ids` relies; a picture that is sent again keeps
   * its first place.
   */
  readonly #pictures = new Map<string, { type: string; bytes: Uint8Array }>()

  constructor(accounts: Accounts, sync: Sync) {
    this.#accounts = accounts
    this.#sync = sync
    // These bind the table, so that one method serves several paths; both PUT paths for
    // `kos_photos` lead to the same key.
    const take = (table: PhotoTable) => (call: CloudCall) => this.#take(table, call)
    const drop = (table: PhotoTable) => (call: CloudCall) => this.#drop(table, call)
    this.calls = {
      'PUT /api/v1/photos/payment/:id': take('payment_proofs'),
      'GET /api/v1/photos/payment/:id': (call) => {
        const { bytes, type } = this.#find('payment_proofs', call)
        return new Response(new Uint8Array(bytes), { headers: { 'content-type': type } })
      },
      'DELETE /api/v1/photos/payment/:id': drop('payment_proofs'),
      'PUT /api/v1/photos/kos/:id': take('kos_photos'),
      'PUT /api/v1/kos/emergency-photos/:id': take('kos_photos'),
      'DELETE /api/v1/photos/kos/:id': drop('kos_photos'),
    }
  }

  /** Of which rows there is a picture, by the order in which they came. */
  get ids() {
    // `keyOf` puts the row's id last, after a blank, so this holds for ids without blanks.
    return [...this.#pictures.keys()].map((key) => key.split(' ').at(-1))
  }

  /**
   * The order of the checks decides which refusal a phone sees when several apply. Nothing is
   * stored until all have passed.
   */
  #take(table: PhotoTable, call: CloudCall) {
    const { storeId } = this.#accounts.deviceOf(call)
    const { bytes, headers, params } = call
    const row = this.#sync.log(storeId).row(table, params.id ?? '')?.data
    // A row that was not synced is undefined here and is refused like one that is not marked for
    // the cloud.
    if (row?.cloud !== 1) throw new Refusal(409, 'PHOTO_NOT_CLOUD', 'Foto ini tidak untuk server.')
    // A row without `purge_at`, or with `keep` set, does not expire; the moment of `purge_at`
    // itself already counts as over.
    if (row.purge_at && !row.keep && Date.parse(String(row.purge_at)) <= Date.now()) {
      throw new Refusal(410, 'PHOTO_EXPIRED', 'Masa simpan foto habis.')
    }
    if (bytes.length > MAX_BYTES) throw new Refusal(413, 'FILE_TOO_LARGE', 'Foto terlalu besar.')
    const type = headers.get('content-type') ?? ''
    // The declared type has to match the first byte. Formats other than PNG and JPEG give
    // undefined there, which equals no header.
    if (type !== typeOf(bytes)) throw new Refusal(415, 'FILE_TYPE_INVALID', 'Jenis foto salah.')
    // This also refuses a new copy of a picture that is already stored.
    if (this.isFull) throw new Refusal(409, 'PHOTO_QUOTA_FULL', 'Ruang foto penuh.')
    this.#pictures.set(keyOf(storeId, table, call), { type, bytes })
    return { uploadedAt: new Date().toISOString() }
  }

  #drop(table: PhotoTable, call: CloudCall) {
    // Called for its refusal alone: dropping a picture that is not there answers 404 instead of
    // passing silently.
    this.#find(table, call)
    this.#pictures.delete(keyOf(this.#accounts.deviceOf(call).storeId, table, call))
  }

  #find(table: PhotoTable, call: CloudCall) {
    const found = this.#pictures.get(keyOf(this.#accounts.deviceOf(call).storeId, table, call))
    if (found) return found
    throw new Refusal(404, 'PHOTO_NOT_FOUND', 'Foto tidak ada di server.')
  }
}

const keyOf = (storeId: string, table: PhotoTable, { params }: CloudCall) =>
  `${storeId} ${table} ${params.id}`

/**
 * Looks at the first byte alone; an empty upload has none and gives undefined.
 */
const typeOf = (bytes: Uint8Array) =>
  bytes[0] === 0x89 ? 'image/png' : bytes[0] === 0xff ? 'image/jpeg' : undefined
