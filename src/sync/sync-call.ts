import { ApiStatusError, answerOf, isAccepted } from '../platform/http-transport'
import type { Caller } from '../store/api-client'
import type { OpenStore } from '../store/store-service'
import { loadSyncSettings, type SyncSettings, updateSyncSettings } from '../store/sync-settings'
import { AppError } from '../values/app-error'
import { isObject, isText, type JsonObject } from '../values/json'
import { PATIENCE } from './rows-at-once'

/** What every part of sync stands on; a `StoreService` and an `AppContext` are one. */
export type SyncingStore = Pick<OpenStore, 'db' | 'cloud'>

const messages: Record<string, string> = {
  DEVICE_CODE_TAKEN: 'Kode perangkat sudah dipakai perangkat lain di usaha ini. Pilih kode lain.',
  DEVICE_NOT_REGISTERED:
    'Perangkat belum terdaftar untuk sinkronisasi. Nonaktifkan lalu aktifkan kembali sinkronisasi.',
}

interface SyncCallOptions {
  body?: JsonObject
  timeoutMs?: number
  /** A bare list is an answer, too, and stands under "list". */
  mayBeList?: boolean
  /** With a token that this phone has not taken for its own yet. */
  as?: Caller
}

/**
 * A call of the sync service with this phone's token. An answer without fields is a failure: what was
 * sent with it may never have arrived.
 */
export async function callSync(
  store: SyncingStore,
  method: 'GET' | 'POST',
  path: string,
  { body, timeoutMs = PATIENCE, mayBeList = false, as }: SyncCallOptions = {},
): Promise<JsonObject> {
  const request = { timeoutMs, ...(method === 'POST' && { body: body ?? {} }) }
  const result = await store.cloud.request(method, path, request, as).catch((error) => {
    throw error instanceof AppError && error.code === 'SERVER_UNREACHABLE'
      ? unreachable(store)
      : error
  })
  if (!isAccepted(result)) throw refusal(new ApiStatusError(result.status, result.json))
  if (!isObject(result.json) && !(mayBeList && Array.isArray(result.json))) throw unreadable(store)
  return answerOf(result)
}

/** Before sync is on, nothing goes anywhere by itself. */
const whatNext = ({ db }: Pick<SyncingStore, 'db'>, when: string) =>
  loadSyncSettings(db).enabled
    ? `Data tetap tersimpan di perangkat dan akan dikirim ${when}.`
    : 'Cek internet HP ini, lalu coba lagi.'

const unreachable = (store: SyncingStore) =>
  new AppError(
    'SYNC_UNREACHABLE',
    `Server sinkronisasi tidak dapat dihubungi. ${whatNext(store, 'saat online')}`,
  )

export const unreadable = (store: SyncingStore) =>
  new AppError(
    'SYNC_ANSWER',
    `Jawaban server sinkronisasi tidak terbaca. ${whatNext(store, 'lagi')}`,
  )

function refusal(error: ApiStatusError) {
  const message = messages[error.code]
  return message ? new AppError(error.code, message) : error
}

export type DeviceRegistration = Pick<
  SyncSettings,
  'deviceCode' | 'deviceName' | 'role' | 'locationId'
>

export interface RegisteredDevice {
  deviceId: string
  /** May be another than the one that was asked for. */
  deviceCode: string
  /** Above 0: the store has data in the cloud already. */
  tenantCursor: number
}

/** Makes this phone known to the store of its token; what the cloud answers is the caller's to keep. */
export async function registerDevice(
  store: SyncingStore,
  { deviceCode, deviceName, role, locationId }: DeviceRegistration,
  as?: Caller,
): Promise<RegisteredDevice> {
  const answer = await callSync(store, 'POST', '/api/v1/sync/register', {
    ...(as && { as }),
    body: {
      deviceCode,
      deviceName: deviceName ?? deviceCode,
      locationId,
      role,
      appVersion: store.cloud.device.appVersion,
    },
  })
  const { deviceId, tenantCursor } = answer
  if (!isText(deviceId)) throw unreadable(store)
  store.db.writeMeta(REGISTERED, registeredAs(store, locationId))
  return {
    deviceId,
    deviceCode: isText(answer.deviceCode) ? answer.deviceCode : (deviceCode ?? ''),
    tenantCursor: Number.isSafeInteger(tenantCursor) ? (tenantCursor as number) : 0,
  }
}

const REGISTERED = 'registered_app_version'

const registeredAs = ({ cloud }: Pick<SyncingStore, 'cloud'>, locationId: string | null) =>
  [cloud.device.appVersion, locationId ?? ''].join(' ').trim()

/** After an update of the app, or a move to another building, the cloud's list of phones is old. */
export function isRegistrationOld(store: SyncingStore) {
  const { deviceCode, locationId } = loadSyncSettings(store.db)
  return deviceCode !== null && store.db.readMeta(REGISTERED) !== registeredAs(store, locationId)
}

/** With what this phone says of itself, such as its place; keeps what the cloud answers. */
export async function registerAgain(store: SyncingStore) {
  const { deviceId, deviceCode } = await registerDevice(store, loadSyncSettings(store.db))
  updateSyncSettings(store.db, { deviceId, deviceCode })
}

/** A phone that the cloud has forgotten makes itself known and asks once more. */
export async function withRegistration<T>(store: SyncingStore, call: () => Promise<T>): Promise<T> {
  try {
    return await call()
  } catch (error) {
    const isForgotten = error instanceof AppError && error.code === 'DEVICE_NOT_REGISTERED'
    if (!isForgotten || !loadSyncSettings(store.db).deviceCode) throw error
    await registerAgain(store)
    return call()
  }
}
