import { accessCatalog, catalogRoles, type SystemRole } from '../../catalog/access-catalog'
import { isText } from '../../values/json'
import { capitalizeFirst } from '../../values/letter-case'

const STAFF = 'STAFF'

const positionLabels = new Map(
  accessCatalog.positions.map(({ code, label }) => [code, capitalizeFirst(label)]),
)

export const positionLabel = (code: string) =>
  positionLabels.get(code) ?? (positionLabels.get(STAFF) as string)

/** What a role can be for; being the owner is not given by a role that somebody makes. */
export const rolePositions = accessCatalog.positions
  .filter(({ code }) => code !== 'OWNER')
  .map(({ code }) => ({ code, label: positionLabel(code) }))

interface StoredRole {
  name: string
  system_role: string | null
  position: string | null
}

/** A built-in role is its own position; rows of other devices may hold anything. */
export function effectivePosition({ system_role, position }: Omit<StoredRole, 'name'>) {
  if (isText(system_role) && positionLabels.has(system_role)) return system_role
  return rolePositions.some(({ code }) => code === position) ? (position as string) : STAFF
}

const kosNames: Partial<Record<SystemRole, string>> = {
  CASHIER: 'Pengelola',
  PETUGAS: 'Penjaga / Satpam / Teknisi',
}

/** The name that a boarding house knows a role by, unless the store gave it its own. */
export function kosRoleLabel(systemRole: string | null, name: string) {
  const builtIn = catalogRoles.find(({ code }) => code === systemRole)
  const hasCatalogName = name === builtIn?.label || name === builtIn?.code
  return (builtIn && hasCatalogName && kosNames[builtIn.code]) || name
}

/** What the people with a built-in role do; the first one is what most new staff are. */
export const roleDescriptions: Partial<Record<SystemRole, string>> = {
  PETUGAS:
    'Penjaga (papan kamar, keliling meteran, terima tunai, gangguan, paket), Satpam (paket, tamu, DARURAT) atau Teknisi (gangguan yang ditugaskan). Tidak bisa mengirim tagihan atau mencatat penghuni baru. Ditinggal lama? Pilih Pengelola.',
  CASHIER: 'Pengelola: kontrak, tagihan, bayar, deposit, gangguan, laporan gedung yang ditugaskan.',
  SUPERVISOR: 'Tugas Pengelola + hapus denda dan potongan deposit bila diizinkan Pemilik.',
  ADMIN: 'Hampir semua, termasuk staf & pengaturan.',
  OWNER: 'Semua akses.',
}

/** A role is named after its position: "Kasir", "Kasir (2)". */
export function uniqueRoleName(position: string, otherNames: string[]) {
  const taken = new Set(otherNames.map((name) => name.trim().toLowerCase()))
  const label = positionLabel(position)
  let name = label
  for (let count = 2; taken.has(name.toLowerCase()); count++) name = `${label} (${count})`
  return name
}
