import { nextEntryAt } from '../../db/entry-time'
import type { Row } from '../../db/schema/tables'
import { writeAudit } from '../../store/audit'
import type { StoreService } from '../../store/store-service'
import { AppError } from '../../values/app-error'
import { cleanPublicText } from '../../values/texts'
import { insertKosPhoto, type PhotoFile, saveKosPhoto } from '../photos/kos-photos'
import { mayReceivePackages } from '../staff-jobs/staff-jobs'
import { sellCod } from './cod-sales'
import { keepsCash } from './intake'
import { addPackageLog, loadPackage, updatePackageRow } from './parcel-records'
import { changePackagePhotos, photosPurgeAt } from './photo-retention'
import {
  asksForCode,
  checkPickupCode,
  codeRefusalText,
  LOCKED_TEXT,
  NOT_WAITING_TEXT,
  verifyPickupCode,
} from './pickup-code'

export interface HandOut {
  /** To the tenant, with or without a code, or to somebody else. */
  mode: 'NO_CODE' | 'CODE' | 'OTHER'
  /** As the tenant said it. */
  code?: string
  /** Of somebody else, with one of the two pictures. */
  name?: string
  signature?: Uint8Array | undefined
  photo?: Uint8Array | undefined
  /** A manager answers for it that nobody said the code. */
  noCode?: boolean
}

const MAX_PICKER_NAME = 60

type Parcel = Row<'kos_packages'>

/** Gives the parcel away, and takes the money that the house paid for it to the courier. */
export async function handOutPackage(store: StoreService, packageId: string, handOut: HandOut) {
  if (handOut.code?.trim()) {
    const refusal = codeRefusalText(verifyPickupCode(store, packageId, handOut.code))
    if (refusal) throw new AppError('INVALID', refusal).at('code')
  }
  checkHandOut(store, loadPackage(store, packageId).row, handOut)
  const picture = proofOf(handOut)?.picture
  return saveKosPhoto(store.phone.files, picture ? [picture] : [], ([photo]) =>
    recordHandOut(store, packageId, handOut, photo),
  )
}

/** Only somebody else has to leave a proof; a signature says more than a photo. */
function proofOf({ mode, signature, photo }: HandOut) {
  if (mode !== 'OTHER') return undefined
  if (signature?.length) return { kind: 'SIGNATURE', photoKind: 'TTD', picture: signature }
  return photo?.length ? { kind: 'PHOTO', photoKind: 'PENGAMBIL', picture: photo } : undefined
}

const pickerName = ({ mode, name }: HandOut) =>
  mode === 'OTHER' ? cleanPublicText(name, MAX_PICKER_NAME) : null

const isCodeRight = (parcel: Parcel, { code }: HandOut) =>
  Boolean(code?.trim()) && checkPickupCode(parcel, code!).error === null

/** What the house paid to the courier and gets back at the pickup. */
export const codToCollect = ({ cod_idr, cod_mode }: Parcel) =>
  cod_mode === 'LANGSUNG' ? (cod_idr ?? 0) : 0

/** Nobody told the tenant the code: who looks after parcels sees to it that the right person gets it. */
const mayGiveForProof = (store: StoreService, parcel: Parcel) =>
  !asksForCode(store.db, parcel) && mayReceivePackages(store)

/** Whether there is a way in which this person can hand it out. */
export const mayHandOut = (store: StoreService, parcel: Parcel) =>
  parcel.status === 'MENUNGGU' &&
  store.hasPermission('services.operate') &&
  (!parcel.pickup_code ||
    asksForCode(store.db, parcel) ||
    mayReceivePackages(store) ||
    store.hasPermission('services.manage'))

export const NO_CASH_TEXT =
  'COD ini dibayar saat diambil. Minta penjaga atau pengelola yang memegang kas.'

function checkHandOut(store: StoreService, parcel: Parcel, handOut: HandOut) {
  store.requirePermission('services.operate')
  const refuse = (text: string, field?: string) => {
    throw new AppError('INVALID', text).at(field)
  }
  const { mode, noCode } = handOut
  if (noCode && !store.hasPermission('services.manage')) {
    const text = 'Hanya pemilik atau pengelola yang bisa menyerahkan tanpa kode'
    throw new AppError('FORBIDDEN', text)
  }
  if (parcel.status === 'TERKUNCI') refuse(LOCKED_TEXT)
  if (parcel.status !== 'MENUNGGU') refuse(NOT_WAITING_TEXT)
  if (mode === 'CODE' && !isCodeRight(parcel, handOut)) refuse('Kode belum cocok', 'code')
  if (mode === 'OTHER') {
    if ((pickerName(handOut) ?? '').length < 2) refuse('Tulis nama pengambil', 'name')
    if (!proofOf(handOut)) refuse('Foto pengambil atau tanda tangan wajib')
  }
  const isWithoutCode = mode === 'OTHER' && (noCode || mayGiveForProof(store, parcel))
  if (parcel.pickup_code && !isWithoutCode && !isCodeRight(parcel, handOut)) {
    refuse('Paket ini butuh kode ambil dari penghuni', 'code')
  }
  if (codToCollect(parcel) > 0 && !keepsCash(store)) {
    throw new AppError('FORBIDDEN', NO_CASH_TEXT)
  }
}

/** Checks once more: another page may have given the parcel away while a picture was stored. */
export function recordHandOut(
  store: StoreService,
  packageId: string,
  handOut: HandOut,
  photo?: PhotoFile,
) {
  const { db, session } = store
  db.transaction(() => {
    const parcel = loadPackage(store, packageId)
    const { row } = parcel
    checkHandOut(store, row, handOut)
    const { mode } = handOut
    const proof = proofOf(handOut)
    const name = pickerName(handOut)
    const override = asksForCode(db, row) && !isCodeRight(row, handOut)
    const now = nextEntryAt(db, 'kos_package_logs', packageId)
    const purgeAt = photosPurgeAt(now)
    if (proof && photo) {
      const owner = { owner_type: 'PACKAGE', owner_id: packageId } as const
      insertKosPhoto(db, photo, { ...owner, kind: proof.photoKind })
    }
    const codIdr = codToCollect(row)
    if (codIdr > 0) sellCod(store, parcel, codIdr)
    const detail = {
      mode,
      ...(name && { name }),
      ...(proof && { proof: proof.kind }),
      ...(override && { override }),
    }
    // Before the row, so that it is sent before it.
    addPackageLog(store, packageId, 'DIAMBIL', detail, now)
    updatePackageRow(db, packageId, {
      status: 'DIAMBIL',
      handed_by: session.userId,
      picked_by_name: name,
      picked_proof: override ? 'TANPA_KODE' : (proof?.kind ?? mode),
      picked_proof_photo_id: photo?.id ?? null,
      picked_at: now,
      photo_purge_at: purgeAt,
    })
    changePackagePhotos(db, packageId, { purge_at: purgeAt })
    writeAudit(store, 'KOS_PACKAGE_OUT', 'kos_packages', packageId, { mode, override })
  })
}
