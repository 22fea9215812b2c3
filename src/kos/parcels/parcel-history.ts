import type { LocalDb } from '../../db/local-db'
import { changeRow, findRow } from '../../db/rows'
import type { Row, RowChanges } from '../../db/schema/tables'
import { groupBy } from '../../values/group-by'
import { isObject, type JsonObject, readJsonObject, textOrNull } from '../../values/json'
import { isWaiting } from './parcel-age'
import { photosPurgeAt } from './photo-retention'
import { codeOfEntry } from './pickup-code'

type Parcel = Row<'kos_packages'>
type Entry = Row<'kos_package_logs'>

interface ParcelState {
  status: string
  codeFails: number
  /** Who fetched it, or threw it away. */
  leftWith: Entry | undefined
  /** Since the wait or a claim ended last. */
  endedAt: string | null
  /** The last change of the recipient that held. */
  movedBy: Entry | undefined
  /** The last that gave it a code that the people of its former room don't know. */
  recodedBy: Entry | undefined
  /** undefined: nobody has missed it yet. */
  hasClaim: boolean | undefined
  /** How often it came back from whoever had fetched it. */
  returns: number
}

const detailOf = ({ detail_json }: Entry) =>
  readJsonObject(detail_json, 'kos_package_logs.detail_json')

const roomIn = (owner: unknown) => textOrNull(isObject(owner) ? owner.unitId : null)

/** What became of a parcel; undefined: a part of that is still on its way. */
export function parcelState(history: readonly Entry[]): ParcelState | undefined {
  if (!history.some(({ event }) => event === 'MASUK')) return undefined
  const state: ParcelState = {
    status: 'MENUNGGU',
    codeFails: 0,
    returns: 0,
    hasClaim: undefined,
    endedAt: null,
    leftWith: undefined,
    movedBy: undefined,
    recodedBy: undefined,
  }
  for (const entry of history) {
    const isSettled = entry.event === 'KLAIM_SELESAI'
    if (isSettled && state.hasClaim === undefined) return undefined
    const waits = isWaiting(state.status)
    switch (entry.event) {
      case 'KODE_SALAH':
        state.codeFails++
        break
      case 'TERKUNCI':
        if (waits) state.status = 'TERKUNCI'
        break
      case 'BUKA_KUNCI':
        if (waits) Object.assign(state, { status: 'MENUNGGU', codeFails: 0 })
        break
      case 'DIAMBIL':
      case 'DIBUANG':
        // Who fetched it first has it.
        if (waits) {
          Object.assign(state, { status: entry.event, leftWith: entry, endedAt: entry.at })
        }
        break
      case 'UBAH_PENERIMA':
        changeRecipient(state, entry)
        break
      case 'KLAIM':
        state.hasClaim = true
        break
      case 'KLAIM_SELESAI':
        if (!state.hasClaim) break
        state.hasClaim = false
        if (detailOf(entry).result === 'HILANG') state.status = 'HILANG'
        if (!isWaiting(state.status)) state.endedAt = entry.at
    }
  }
  return state
}

/** A parcel that is gone comes back only when a claim finds it with the wrong person. */
function changeRecipient(state: ParcelState, entry: Entry) {
  const { claim, from, to } = detailOf(entry)
  if (claim === true) {
    if (!state.hasClaim) return
    if (state.leftWith) state.returns++
    const waits = { status: 'MENUNGGU', codeFails: 0, leftWith: undefined, endedAt: null }
    Object.assign(state, waits)
  } else if (!isWaiting(state.status)) return
  state.movedBy = entry
  if (roomIn(from) && roomIn(from) !== roomIn(to)) state.recodedBy = entry
}

export const parcelHistories = (db: LocalDb, packageIds: readonly string[]) =>
  groupBy(
    db.select<Entry>(
      `SELECT * FROM kos_package_logs
       WHERE package_id IN (SELECT value FROM json_each(?)) AND deleted_at IS NULL ORDER BY at, id`,
      [JSON.stringify(packageIds)],
    ),
    ({ package_id }) => package_id,
  )

/**
 * Phones keep the newest version of a parcel, also of one that had not heard what became of it. Its
 * trail says whether it waits, and for whom. What no entry tells of yet is left as it came.
 */
export function followParcelHistory(db: LocalDb, packageIds: readonly string[]) {
  const histories = parcelHistories(db, packageIds)
  const parcels = db.select<Parcel>(
    `SELECT * FROM kos_packages
     WHERE id IN (SELECT value FROM json_each(?)) AND deleted_at IS NULL`,
    [JSON.stringify(packageIds)],
  )
  for (const parcel of parcels) {
    const history = histories.get(parcel.id) ?? []
    const state = parcelState(history)
    if (!state) continue
    const { status, leftWith } = state
    // Several phones may each have given it away, and every one would stand by its own.
    const isOther = parcel.status !== status || (leftWith && parcel.picked_at !== leftWith.at)
    const isOld = isOther && isTold(parcel, history)
    const changes = {
      ...(isOld && stateColumns(db, parcel.id, state)),
      ...recipientColumns(db, parcel, history, state),
    }
    changeRow(db, 'kos_packages', parcel, changes, parcel.updated_at)
  }
}

const isTold = ({ status }: Parcel, history: readonly Entry[]) =>
  history.some((entry) =>
    status === 'MENUNGGU'
      ? entry.event === 'MASUK'
      : status === 'HILANG'
        ? detailOf(entry).result === status
        : entry.event === status,
  )

function stateColumns(
  db: LocalDb,
  packageId: string,
  { status, codeFails, leftWith, endedAt }: ParcelState,
): RowChanges<'kos_packages'> {
  const { mode, name, proof, override } = leftWith ? detailOf(leftWith) : ({} as JsonObject)
  return {
    status,
    code_fails: codeFails,
    handed_by: leftWith?.user_id ?? null,
    picked_at: leftWith?.at ?? null,
    picked_by_name: textOrNull(name),
    picked_proof: override === true ? 'TANPA_KODE' : textOrNull(proof ?? mode),
    picked_proof_photo_id: leftWith ? proofPhotoId(db, packageId) : null,
    photo_purge_at: endedAt && photosPurgeAt(endedAt),
  }
}

const proofPhotoId = (db: LocalDb, packageId: string) =>
  db.selectOne<{ id: string }>(
    `SELECT id FROM kos_photos WHERE owner_type = 'PACKAGE' AND owner_id = ?
       AND kind IN ('TTD', 'PENGAMBIL', 'DIBUANG') AND deleted_at IS NULL
     ORDER BY taken_at DESC, id DESC LIMIT 1`,
    [packageId],
  )?.id ?? null

function recipientColumns(
  db: LocalDb,
  parcel: Parcel,
  history: readonly Entry[],
  { movedBy, recodedBy }: ParcelState,
): RowChanges<'kos_packages'> {
  const isHere = (owner: unknown) =>
    isObject(owner) &&
    textOrNull(owner.unitId) === parcel.unit_id &&
    textOrNull(owner.customerId) === parcel.customer_id
  const moves = history.filter(({ event }) => event === 'UBAH_PENERIMA').map(detailOf)
  const owner = movedBy ? detailOf(movedBy).to : moves[0]?.from
  const isTold = moves.some(({ from, to }) => isHere(from) || isHere(to))
  if (!isObject(owner) || !isTold || isHere(owner)) return {}
  const unitId = textOrNull(owner.unitId)
  return {
    unit_id: unitId,
    customer_id: textOrNull(owner.customerId),
    location_id: findRow(db, 'kos_units', unitId)?.location_id ?? parcel.location_id,
    ...(parcel.pickup_code && recodedBy && { pickup_code: codeOfEntry(recodedBy.id) }),
  }
}
