import { outranks } from '../billing/invoices/invoice-status'
import type { CodeIn, ContractTableName, Row } from '../db/schema/tables'
import { sha256Hex } from '../values/hash'
import type { StoredRow, SyncedTable } from './synced-tables'

const timeOf = (text: unknown) => (typeof text === 'string' ? Date.parse(text) : Number.NaN)

interface Version {
  updatedAt: unknown
  deviceId: string
}

/**
 * Whether the version that came is the later one. All phones and the cloud decide in this way, each
 * from the two versions alone: with its own clock every phone would find another answer.
 */
export function isLater(sent: Version, here: Version) {
  const ahead = timeOf(sent.updatedAt) - timeOf(here.updatedAt)
  if (Number.isNaN(ahead)) return true
  return ahead === 0 ? sent.deviceId > here.deviceId : ahead > 0
}

/** The greatest time that a date can hold. */
export const LAST_MOMENT = 8.64e15

/** Just after both, so that what was made of the two stands on every phone. */
export function afterBoth(one: unknown, other: unknown, ms = 1) {
  const times = [timeOf(one), timeOf(other)].filter((time) => !Number.isNaN(time))
  return new Date(Math.min(Math.max(0, ...times) + ms, LAST_MOMENT)).toISOString()
}

/** A clock that is behind dates a change up to so long after what it replaces (`laterThan`). */
export const SOON_MS = 1000

/**
 * The same for what a phone merged, within about a minute: another phone may make something else of the
 * two, and must not come to the same time, nor seem to have known this. How long after says who merged
 * it with what, so that the phone that wrote the later of the two sees that it was known.
 */
export function afterMerging(one: unknown, other: unknown, deviceId: string) {
  const later = afterBoth(one, other, 0)
  const pause = Number.parseInt(sha256Hex(`${later} ${deviceId}`).slice(0, 4), 16)
  return afterBoth(later, undefined, SOON_MS + 1 + pause)
}

type Stages = {
  [T in ContractTableName]?: 'status' extends keyof Row<T>
    ? Readonly<Record<Extract<CodeIn<T, 'status' & keyof Row<T>>, string>, number>>
    : never
}

/** How far a row has come, by its status: these go one way only. */
const stages: Stages = {
  // Who has moved in lives there, even if somebody called the booking off elsewhere.
  kos_leases: { DIPESAN: 0, BATAL: 1, AKTIF: 2, AKAN_KELUAR: 2, SELESAI: 3 },
  kos_moveouts: { DRAFT: 0, DIKIRIM: 0, DISETUJUI: 0, SELESAI: 1 },
  // Who was stopped from seeing a tenant doesn't see them again.
  kos_guardians: { MENUNGGU: 0, AKTIF: 0, DITOLAK: 0, SELESAI: 0, DICABUT: 1 },
  receivables: { OPEN: 0, PAID: 0, CANCELLED: 1 },
  // Who was woken up has been, although another phone gave it up later.
  kos_guard_tasks: { BARU: 0, DIKERJAKAN: 1, TIDAK_TERJAWAB: 2, DIBATALKAN: 3, SELESAI: 4 },
  kos_guest_stays: { MENUNGGU: 0, DILAPOR: 0, MENGINAP: 0, SELESAI: 0, DITOLAK: 0, BATAL: 1 },
}

/** Some things are not undone by a phone that has not heard of them yet: that version stands whole. */
export function hasComeFurther({ name, terminal }: SyncedTable, row: StoredRow, other: StoredRow) {
  if (name === 'bill_invoices') return outranks(billState(row), billState(other))
  // Issuing a bill raises the version of its planned lines, and nothing else does.
  if (name === 'bill_invoice_lines') return Number(row.version ?? 1) > Number(other.version ?? 1)
  // A newer app may have sent a status that this one doesn't know.
  const known: Readonly<Record<string, number>> = stages[name] ?? {}
  const stage = ({ status }: StoredRow) => known[String(status)] ?? 0
  if (stage(row) !== stage(other)) return stage(row) > stage(other)
  const isFinal = (version: StoredRow) =>
    terminal?.values.includes(String(version[terminal.column] ?? '')) ?? false
  return isFinal(row) && !isFinal(other)
}

const billState = ({ status, deleted_at }: StoredRow) => ({
  status: String(status),
  deleted_at: deleted_at as string | null,
})
