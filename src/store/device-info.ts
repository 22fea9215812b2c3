import { newId } from '../db/ids'
import type { LocalDb } from '../db/local-db'
import type { Device, DeviceDetails } from '../platform/device'
import { appIdentity } from '../values/identity'
import { isText } from '../values/json'
import { changeSetting, readSettingObject } from './settings'

/** This phone as the cloud sees it. */
export interface DeviceInfo {
  id: string
  model: string
  appVersion: string
  platform: 'android'
}

export async function readDeviceInfo(db: LocalDb, device: Device): Promise<DeviceInfo> {
  // A phone that keeps this to itself is no reason not to start.
  const { androidId, model }: DeviceDetails = await device.info().catch(() => ({}))
  return {
    id: androidId || ownDeviceId(db),
    model: model || 'Android',
    appVersion: appIdentity.version,
    platform: 'android',
  }
}

function ownDeviceId(db: LocalDb): string {
  const { id } = readSettingObject(db, 'device')
  if (isText(id)) return id
  const code = newDeviceId()
  changeSetting(db, 'device', { id: code })
  return code
}

/** "KD-7F3A-…": the random half of a new id, readable aloud. */
const newDeviceId = () =>
  ['KD', ...(newId().replaceAll('-', '').slice(16).toUpperCase().match(/.{4}/g) ?? [])].join('-')
