import type { Accounts } from './accounts'
import { type CloudCall, type CloudCalls, Refusal } from './stand-in'
import { type Change, StoreLog } from './store-log'

interface SyncDevice {
  deviceId: string
  storeId: string
  deviceCode: string
  deviceName: unknown
  lastPullAt: string | null
  /** The number of its last change that was taken. */
  ownMark: number | null
}

interface RowRefusal {
  table: string
  reason: string
  /** Left out: every row of the table. */
  id?: string
  /** The answer says only which table was meant. */
  isVague?: boolean
}

/** The rows that the phones of a store share, the phones themselves, and what they hold on to. */
export class Sync {
  /** Hears of every row that is new or newer. */
  onRow: (table: string, row: Record<string, unknown>) => void = () => {}
  /** Settles on this code, whatever a phone asks for. */
  givesCode: string | undefined
  readonly calls: CloudCalls
  readonly #accounts: Accounts
  readonly #logs = new Map<string, StoreLog>()
  /** By the id behind a phone's token. */
  readonly #devices = new Map<string, SyncDevice>()
  readonly #claims = new Map<string, { device: SyncDevice; holderName: unknown; until: number }>()
  /** A phone keeps its id in a store even when the cloud forgot it. */
  readonly #deviceIds = new Map<string, string>()
  #refusals: RowRefusal[] = []
  #most = { changes: 500, count: 0 }

  constructor(accounts: Accounts) {
    this.#accounts = accounts
    this.calls = {
      'POST /api/v1/sync/register': (call) => this.#register(call),
      'POST /api/v1/sync/push': (call) => this.#push(call),
      'GET /api/v1/sync/pull': (call) => this.#pull(call),
      'GET /api/v1/sync/devices': (call) => {
        const { storeId } = accounts.deviceOf(call)
        const devices = [...this.#devices.values()].filter((other) => other.storeId === storeId)
        return { devices: devices.map(viewOf) }
      },
      'POST /api/v1/sync/claims': (call) => this.#claim(call),
      'POST /api/v1/sync/claims/release': (call) => {
        const key = String(call.body.key)
        if (this.#claims.get(key)?.device === this.deviceOf(call)) this.#claims.delete(key)
      },
      'GET /api/store/track/v1/config': () => ({ publicBaseUrl: 'https://kos.example' }),
    }
  }

  /** What the cloud holds of a store; without an id that of the first owner. */
  log(storeId = this.#accounts.all[0]?.storeId ?? '') {
    const log = this.#logs.get(storeId) ?? new StoreLog()
    this.#logs.set(storeId, log)
    return log
  }

  /** A tenant's link or the desktop application writes a row of the first store. */
  write(table: string, row: Record<string, unknown>, { id = row.id, deviceId = 'cloud' } = {}) {
    const change = { table, id: String(id), updatedAt: String(row.updated_at), data: row }
    const isTaken = this.log().accept({ ...change, op: 'UPSERT' }, deviceId)
    if (isTaken) this.onRow(table, row)
    return isTaken
  }

  /** Does not take such rows until the function that it gives is called. */
  refuse(refusal: RowRefusal) {
    this.#refusals.push(refusal)
    return () => {
      this.#refusals = this.#refusals.filter((other) => other !== refusal)
    }
  }

  /** Refuses more changes than this at once, as a body that is too large; counts how often. */
  takeAtMost(changes: number) {
    this.#most = { changes, count: 0 }
    return this.#most
  }

  /** Phones have to register again. */
  forgetDevices() {
    this.#devices.clear()
  }

  #register(call: CloudCall) {
    const { storeId, deviceId: phoneId } = this.#accounts.deviceOf(call)
    const deviceCode = this.givesCode ?? String(call.body.deviceCode)
    for (const [id, other] of this.#devices) {
      if (id !== phoneId && other.storeId === storeId && other.deviceCode === deviceCode) {
        throw new Refusal(409, 'DEVICE_CODE_TAKEN', 'Kode sudah dipakai.')
      }
    }
    const member = `${storeId} ${phoneId}`
    const id = this.#deviceIds.get(member) ?? `dev-${this.#deviceIds.size + 1}`
    this.#deviceIds.set(member, id)
    const known = this.#devices.get(phoneId)
    const device: SyncDevice = {
      ownMark: null,
      lastPullAt: null,
      ...(known?.storeId === storeId && known),
      deviceId: id,
      storeId,
      deviceCode,
      deviceName: call.body.deviceName,
    }
    this.#devices.set(phoneId, device)
    return { deviceId: id, deviceCode, tenantCursor: this.log(storeId).cursor }
  }

  deviceOf(call: CloudCall) {
    const { deviceId, storeId } = this.#accounts.deviceOf(call)
    const device = this.#devices.get(deviceId)
    if (device?.storeId === storeId) return device
    throw new Refusal(403, 'DEVICE_NOT_REGISTERED', 'HP belum terdaftar.')
  }

  #push(call: CloudCall) {
    const device = this.deviceOf(call)
    const changes = call.body.changes as Change[]
    if (changes.length > 500) throw new Refusal(400, 'BAD_REQUEST', 'Terlalu banyak perubahan.')
    if (changes.length > this.#most.changes) {
      this.#most.count += 1
      throw new Refusal(413, 'TOO_LARGE', 'Terlalu besar.')
    }
    const log = this.log(device.storeId)
    const ignored = changes.flatMap((change) => {
      const { table, id } = change
      const refusal = this.#refusals.find(
        (other) => other.table === table && (other.id ?? id) === id,
      )
      if (refusal) return { table, reason: refusal.reason, ...(!refusal.isVague && { id }) }
      if (!log.accept(change, device.deviceId)) return { table, id, reason: 'STALE' }
      device.ownMark = log.cursor
      if (change.data) this.onRow(table, change.data)
      return []
    })
    return { ownMark: device.ownMark, ignored }
  }

  #pull(call: CloudCall) {
    const device = this.deviceOf(call)
    const tables = call.query.get('tables')?.split(',')
    device.lastPullAt = new Date().toISOString()
    const page = this.log(device.storeId).page({
      cursor: Number(call.query.get('cursor')),
      limit: Number(call.query.get('limit')),
      ...(tables && { tables }),
    })
    return { ...page, ownMark: device.ownMark }
  }

  #claim(call: CloudCall) {
    const device = this.deviceOf(call)
    const { key, ttlSeconds, holderName } = call.body
    const held = this.#claims.get(String(key))
    if (held && held.device !== device && held.until > Date.now()) {
      return { granted: false, deviceCode: held.device.deviceCode, holderName: held.holderName }
    }
    const until = Date.now() + Number(ttlSeconds) * 1000
    this.#claims.set(String(key), { device, holderName, until })
    return { granted: true }
  }
}

const viewOf = ({ deviceCode, deviceName, lastPullAt }: SyncDevice) => ({
  deviceCode,
  deviceName,
  lastPullAt,
})
