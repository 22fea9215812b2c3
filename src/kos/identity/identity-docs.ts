/*
 * Keeps the identity card of a tenant: the number is sealed inside the row, the photo in a file
 * whose path the row holds. Saving seals first and then writes the row and its audit entry in one
 * transaction; viewing opens the sealed bytes and notes the view before it hands anything out. The
 * row may belong to a merged record, so sealing and opening go by the customer_id of the row that
 * identityDoc finds, while the audit entries name the customer who was asked for.
 */
import { getCustomer } from '../../backoffice/customers/customers'
import { mergedCustomerIds } from '../../backoffice/customers/merged-customers'
import { moduleCatalog } from '../../catalog/module-catalog'
import { nowIso } from '../../db/clock'
import { newId, stableIdFromText } from '../../db/ids'
import type { LocalDb } from '../../db/local-db'
import { insertRow, updateRow } from '../../db/rows'
import type { Row } from '../../db/schema/tables'
import { writeAudit } from '../../store/audit'
import { businessToday } from '../../store/business-zone'
import type { StoreService } from '../../store/store-service'
import { AppError } from '../../values/app-error'
import { fromBase64, toBase64 } from '../../values/bytes'
import { type Day, shortDateText } from '../../values/days'
import { fillWaTemplate } from '../messages/wa-templates'
import { kosDisplayName } from '../settings/kos-display-name'
import { maskNik, nikProblem, normalizeNik } from './identity-number'
import { openForTenant, sealForTenant, tryUnlockKtpVault } from './ktp-vault'

export type IdentityDoc = Row<'kos_identity_docs'>

export const PHOTO_FOLDER = 'kos_ktp'

/** One file for each tenant: a new photo takes the place of the old one. */
const identityPhotoPath = (customerId: string) =>
  `${PHOTO_FOLDER}/${stableIdFromText(`kos-ktp|${customerId}`)}.bin`

/** Of somebody who was entered twice, the card may have stayed with the merged record. */
export const identityDoc = (db: LocalDb, customerId: string) =>
  db.selectOne<IdentityDoc>(
    `SELECT * FROM kos_identity_docs WHERE customer_id IN (SELECT value FROM json_each(?))
     ORDER BY customer_id = ? DESC, captured_at DESC, id LIMIT 1`,
    [JSON.stringify(mergedCustomerIds(db, customerId)), customerId],
  )

/** What can be shown without opening anything. */
export interface TenantIdentityState {
  isStored: boolean
  nikMasked: string | null
  hasPhoto: boolean
  /** null: it is kept until somebody deletes it. */
  purgeOn: Day | null
}

/** null: this person may not know. */
export function tenantIdentityState(
  store: StoreService,
  customerId: string,
): TenantIdentityState | null {
  // Answers null where the functions that save or open a card throw, so a caller can tell "may not
  // know" from "nothing stored", which has isStored false.
  if (!store.hasPermission('customers.sensitive')) return null
  const doc = identityDoc(store.db, customerId)
  return {
    isStored: doc !== undefined,
    nikMasked: doc?.nik_masked ?? null,
    hasPhoto: Boolean(doc?.photo_file_enc),
    purgeOn: doc?.purge_at ?? null,
  }
}

/**
 * A missing permission throws, while a locked vault is only a false. On a phone that has no key
 * yet, this call already makes and stores one.
 */
export function canOpenIdentityDocs(store: StoreService) {
  store.requirePermission('customers.sensitive')
  return tryUnlockKtpVault(store)
}

/** Stands across every photo of a card, so that it serves nobody else. */
export const ktpWatermarkText = ({ db }: StoreService) =>
  fillWaTemplate(moduleCatalog.kos.ktpWatermark, {
    kos: kosDisplayName(db),
    tanggal: shortDateText(businessToday(db)),
  })

interface NewIdentityDoc {
  /** As typed. */
  nik?: string
  /** With its watermark. */
  photo?: Uint8Array
}

/** What is not given stays as it is stored. */
export async function saveIdentityDoc(
  store: StoreService,
  customerId: string,
  { nik: typed, photo }: NewIdentityDoc,
) {
  store.requirePermission('customers.sensitive')
  getCustomer(store, customerId)
  // "3174 0101 0190 0001" becomes "3174010101900001". Undefined stands for both "not given" and
  // "not 16 digits"; the next check tells them apart by looking at what was typed.
  const nik = typed === undefined ? undefined : normalizeNik(typed)
  // An empty text counts as a wrong number, not as "leave it as it is"; for that the field has to
  // be left out.
  const problem = typed !== undefined && nikProblem(typed)
  if (problem) throw new AppError('INVALID', problem).at('nik')
  if (!nik && !photo) throw new AppError('INVALID', 'Isi NIK atau ambil foto KTP')

  const { db, phone } = store
  // The seal is bound to this id. If only a photo is saved for a card that stayed with a merged
  // record, its old number must still open, so the new part goes to the same owner.
  const ownerId = identityDoc(db, customerId)?.customer_id ?? customerId
  const changes: Partial<IdentityDoc> = {}
  if (nik) {
    // Sealing has to be awaited and the transaction below runs a plain synchronous function, so it
    // is done before.
    const box = await sealForTenant(store, new TextEncoder().encode(nik), ownerId)
    Object.assign(changes, { nik_enc: toBase64(box), nik_masked: maskNik(nik) })
  }
  if (photo) {
    changes.photo_file_enc = identityPhotoPath(ownerId)
    // The file is written before the row names it: when this fails, the row stays as it was.
    await phone.files.write(changes.photo_file_enc, await sealForTenant(store, photo, ownerId))
  }
  db.transaction(() => {
    // Looked up again, because other work may have run while the sealing and the file were
    // awaited.
    getCustomer(store, customerId)
    storeDoc(db, ownerId, changes)
    // Says which parts were given, never the number itself.
    writeAudit(store, 'KTP_SAVE', 'kos_identity_docs', customerId, {
      nik: nik !== undefined,
      photo: photo !== undefined,
    })
  })
}

function storeDoc(db: LocalDb, customer_id: string, changes: Partial<IdentityDoc>) {
  const now = nowIso()
  const values = { ...changes, captured_at: now, updated_at: now }
  updateRow(db, 'kos_identity_docs', values, 'customer_id = ?', [customer_id])
  // No changed row means that this owner has no card yet, so one is inserted.
  if (db.changedRows() > 0) return
  insertRow(db, 'kos_identity_docs', { ...values, id: newId(), customer_id, created_at: now })
}

/** null: none is stored. */
export async function viewTenantNik(store: StoreService, customerId: string) {
  store.requirePermission('customers.sensitive')
  const doc = identityDoc(store.db, customerId)
  if (!doc?.nik_enc) return null
  // Opened with the owner in the row: with the id of the other record of the same person the
  // decryption would fail.
  const nik = await openForTenant(store, fromBase64(doc.nik_enc), doc.customer_id)
  // Noted only once the opening has worked, and before the return: if the note can't be written,
  // the number is not given out.
  noteView(store, customerId, 'NIK dibuka')
  return new TextDecoder().decode(nik)
}

/** null: none is stored. */
export async function viewTenantIdPhoto(store: StoreService, customerId: string) {
  store.requirePermission('customers.sensitive')
  const doc = identityDoc(store.db, customerId)
  // Without a row or a path no file is read, and the empty value ends in the same null as a file
  // that yields nothing.
  const box = doc?.photo_file_enc && (await store.phone.files.read(doc.photo_file_enc))
  if (!box) return null
  const photo = await openForTenant(store, box, doc.customer_id)
  noteView(store, customerId, 'Foto KTP dibuka')
  return photo
}

const noteView = (store: StoreService, customerId: string, note: string) =>
  store.db.transaction(() =>
    writeAudit(store, 'KTP_VIEW', 'kos_identity_docs', customerId, undefined, { note }),
  )
