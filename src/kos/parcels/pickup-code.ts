import { moduleCatalog } from '../../catalog/module-catalog'
import type { LocalDb } from '../../db/local-db'
import type { Row } from '../../db/schema/tables'
import { writeAudit } from '../../store/audit'
import type { StoreService } from '../../store/store-service'
import { loadSyncSettings } from '../../store/sync-settings'
import { AppError } from '../../values/app-error'
import { sha256Hex } from '../../values/hash'
import { addPackageLog, loadPackage, type PackageEvent, updatePackageRow } from './parcel-records'

const { packageCodeTries } = moduleCatalog.kos

/** Two parcels may have the same: it is only compared with that of the parcel in hand. */
export const makePickupCode = () =>
  String(crypto.getRandomValues(new Uint32Array(1))[0]! % 10_000).padStart(4, '0')

/** A parcel that goes to another room gets a new one, which every phone finds in its trail. */
export const codeOfEntry = (entryId: string) =>
  String(Number.parseInt(sha256Hex(`kos-pickup|${entryId}`).slice(0, 8), 16) % 10_000).padStart(
    4,
    '0',
  )

/** Only where the tenant can know it: from their own page, or from a chat about this parcel. */
export const asksForCode = (db: LocalDb, { id, pickup_code }: Row<'kos_packages'>) =>
  Boolean(pickup_code) && (loadSyncSettings(db).enabled || wasTold(db, id))

/** What was told to the one for whom it was before doesn't count. */
const wasTold = (db: LocalDb, packageId: string) =>
  db.selectOne<{ event: PackageEvent }>(
    `SELECT event FROM kos_package_logs
     WHERE package_id = ? AND event IN ('PENGINGAT', 'UBAH_PENERIMA') AND deleted_at IS NULL
     ORDER BY at DESC, id DESC LIMIT 1`,
    [packageId],
  )?.event === 'PENGINGAT'

type CodedParcel = Pick<Row<'kos_packages'>, 'status' | 'pickup_code' | 'code_fails'>

export interface CodeCheck {
  error: 'LOCKED' | 'NOT_WAITING' | 'NO_CODE' | 'FORMAT' | 'WRONG' | null
  /** Wrong codes until now. */
  fails: number
  /** The parcel is locked, or has to be after this code. */
  locked: boolean
}

export function checkPickupCode(
  { status, pickup_code, code_fails: fails }: CodedParcel,
  typed: string,
): CodeCheck {
  const refused = (error: CodeCheck['error']) => ({ error, fails, locked: error === 'LOCKED' })
  if (status === 'TERKUNCI') return refused('LOCKED')
  if (status !== 'MENUNGGU') return refused('NOT_WAITING')
  if (!pickup_code) return refused('NO_CODE')
  const code = typed.replace(/\s/g, '')
  if (!/^[0-9]{4}$/.test(code)) return refused('FORMAT')
  if (code === pickup_code) return refused(null)
  return { error: 'WRONG', fails: fails + 1, locked: fails + 1 >= packageCodeTries }
}

/** A wrong code counts, whatever becomes of the hand-out for which it was typed. */
export function verifyPickupCode(store: StoreService, packageId: string, typed: string): CodeCheck {
  store.requirePermission('services.operate')
  return store.db.transaction(() => {
    const check = checkPickupCode(loadPackage(store, packageId).row, typed)
    if (check.error === 'WRONG') recordWrongPickupCode(store, packageId, check)
    return check
  })
}

function recordWrongPickupCode(store: StoreService, packageId: string, check: CodeCheck) {
  const { fails, locked } = check
  updatePackageRow(store.db, packageId, {
    code_fails: fails,
    ...(locked && { status: 'TERKUNCI' }),
  })
  addPackageLog(store, packageId, 'KODE_SALAH', { fails })
  if (!locked) return
  addPackageLog(store, packageId, 'TERKUNCI')
  writeAudit(store, 'KOS_PACKAGE_LOCKED', 'kos_packages', packageId, { fails })
}

export const LOCKED_TEXT = `Paket terkunci karena kode salah ${packageCodeTries} kali. Hubungi pemilik kos.`
export const NOT_WAITING_TEXT = 'Paket ini sudah tidak menunggu'

/** undefined: the code is right. */
export function codeRefusalText({ error, fails, locked }: CodeCheck) {
  if (locked) return LOCKED_TEXT
  switch (error) {
    case 'NOT_WAITING':
      return NOT_WAITING_TEXT
    case 'NO_CODE':
      return 'Paket ini tidak punya kode ambil'
    case 'FORMAT':
      return 'Kode ambil 4 angka'
    case 'WRONG':
      return `Kode belum cocok. Sisa ${packageCodeTries - fails} kali coba.`
  }
}

/** After talking to the tenant, whose code stays the same. */
export function unlockPackage(store: StoreService, packageId: string) {
  store.requirePermission('services.manage')
  store.db.transaction(() => {
    if (loadPackage(store, packageId).row.status !== 'TERKUNCI') {
      throw new AppError('INVALID', 'Paket ini tidak terkunci')
    }
    updatePackageRow(store.db, packageId, { status: 'MENUNGGU', code_fails: 0 })
    addPackageLog(store, packageId, 'BUKA_KUNCI')
  })
}
