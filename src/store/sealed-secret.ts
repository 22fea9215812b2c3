import type { LocalDb } from '../db/local-db'
import type { SecretNote } from '../db/schema/phone-notes'
import type { Keystore } from '../platform/keystore'
import { fromBase64, toBase64 } from '../values/bytes'

interface SecretPlan<T> {
  key: SecretNote
  /** Of the key in the phone's keystore. */
  alias: string
  /** Fails, or gives nothing, when the stored value is no such secret. */
  read: (stored: unknown) => T | undefined
  /** The keystore may only be out of reach for a moment: the next who asks tries again. */
  keepsUnreadable?: boolean
}

/** One secret, sealed by the phone's keystore and read from the database once. */
export class SealedSecret<T> {
  readonly #db: LocalDb
  readonly #keystore: Keystore
  readonly #plan: SecretPlan<T>
  #value: T | undefined
  #reading: Promise<void> | undefined
  #changes = 0

  constructor({ db, phone }: { db: LocalDb; phone: { keystore: Keystore } }, plan: SecretPlan<T>) {
    this.#db = db
    this.#keystore = phone.keystore
    this.#plan = plan
  }

  /** As far as it is known at this moment. */
  get current() {
    return this.#value
  }

  /** Who asks while it is read waits for the same reading. */
  async load(): Promise<T | undefined> {
    this.#reading ??= this.#read()
    await this.#reading
    return this.#value
  }

  /** undefined forgets it. Where it can't be sealed it lasts until the app is closed. */
  async save(value: T | undefined) {
    this.#changes += 1
    const change = this.#changes
    this.#reading = Promise.resolve()
    this.#value = value
    const sealed = value === undefined ? '' : await this.#seal(value).catch(() => '')
    if (change === this.#changes) this.#store(sealed)
  }

  async #read() {
    const { key, read, keepsUnreadable } = this.#plan
    const stored = this.#db.readMeta(key)
    if (!stored) return
    const change = this.#changes
    try {
      const value = read(await this.#open(stored))
      // Somebody may have signed in while the old value was being opened.
      if (change === this.#changes) this.#value = value
    } catch {
      if (change !== this.#changes) return
      if (keepsUnreadable) this.#reading = undefined
      else this.#store('')
    }
  }

  #store(sealed: string) {
    if ((this.#db.readMeta(this.#plan.key) ?? '') !== sealed) {
      this.#db.writeMeta(this.#plan.key, sealed)
    }
  }

  async #seal(value: T) {
    const data = new TextEncoder().encode(JSON.stringify(value))
    return toBase64(await this.#keystore.wrap({ alias: this.#plan.alias, data }))
  }

  async #open(stored: string): Promise<unknown> {
    const { alias } = this.#plan
    const data = await this.#keystore.unwrap({ alias, data: fromBase64(stored) })
    return JSON.parse(new TextDecoder('utf-8', { fatal: true }).decode(data))
  }
}
