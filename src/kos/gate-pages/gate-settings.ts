/*
 * Builds the data for the gate settings screen and stores what is changed there. Two places are
 * written: the gate settings of a building by saveGateSettings, and the device entry under
 * gateDeviceKey by setGatePost, for this phone alone. Each write asks for its own permission,
 * 'settings.manage' or 'services.operate', and the view hands out the same two as flags, so that a
 * screen can match its controls to them.
 */
import { writeAudit } from '../../store/audit'
import type { StoreService } from '../../store/store-service'
import { AppError } from '../../values/app-error'
import { isObject } from '../../values/json'
import { cleanText } from '../../values/texts'
import { canSeeGateReport } from '../gate-log/gate-history'
import { canPrintStickers } from '../gate-stickers/sticker-rights'
import { saveBuildingSettings } from '../settings/building-settings'
import {
  effectiveGateSettings,
  type GateSettings,
  gateConfig,
  gateDeviceKey,
  gatePostLocationId,
  gateRuleSentence,
  isRetentionChoice,
  readGateDevice,
  storedGateDevice,
  usualPostName,
} from '../settings/gate-config'
import {
  buildingChoices,
  listActiveLocations,
  saveKosSettings,
  storedKosSetting,
} from '../settings/kos-settings'
import { refreshLinkRules } from '../settings/link-rules'

export const postNames = ['Pos depan', 'Pos belakang', 'Gerbang utama', 'Lobi']

/** Of the chosen building, or at first of the one whose gate this phone keeps. */
export function gateSettingsView(store: StoreService, chosen?: string) {
  const { db } = store
  const active = listActiveLocations(db)
  // An id that is missing, unknown or no longer active falls back to the building of this phone's
  // gate.
  const locationId = active.find(({ id }) => id === chosen)?.id ?? gatePostLocationId(db)
  const { post, postName } = readGateDevice(db)
  return {
    locationId,
    buildings: buildingChoices(db),
    settings: effectiveGateSettings(db, locationId),
    retentionChoices: gateConfig.limits.retentionDays,
    ruleSentence: gateRuleSentence(db, locationId),
    device: { post, postName },
    postNames,
    canManage: store.hasPermission('settings.manage'),
    canSetPost: store.hasPermission('services.operate'),
    canPrintStickers: canPrintStickers(store),
    canSeeReport: canSeeGateReport(store),
  }
}

export type GateSettingsChanges = Partial<
  Pick<GateSettings, 'enabled' | 'retentionDays' | 'guests' | 'vehicles'>
>

/** The only building shares its settings with those that may follow. */
export function saveGateSettings(
  store: StoreService,
  changes: GateSettingsChanges,
  locationId: string,
) {
  store.requirePermission('settings.manage')
  if ('retentionDays' in changes && !isRetentionChoice(changes.retentionDays)) {
    throw new AppError('INVALID', 'Pilih masa simpan')
  }
  // The setting, its audit entry and the refreshed link rules share one transaction, so that a
  // failure midway leaves none of them behind.
  store.db.transaction(() => {
    const { gate, buildings } = storedKosSetting(store.db)
    const building = isObject(buildings) ? buildings[locationId] : undefined
    const own = isObject(building) && isObject(building.gate) ? building.gate : undefined
    // What a building has of its own counts there, also once the others are gone.
    if (own || listActiveLocations(store.db).length > 1) {
      // Changes are spread last and win over the building's own values: own { guests: true } with
      // changes { vehicles: false } stores both.
      saveBuildingSettings(store, locationId, { gate: { ...own, ...changes } })
      writeAudit(store, 'KOS_GATE_SETTINGS', 'settings', locationId, changes)
    } else {
      // Spreading false adds nothing, so a stored gate that is not an object counts as empty.
      saveKosSettings(store, { gate: { ...(isObject(gate) && gate), ...changes } })
    }
    // Tenants are told of these two.
    if ('enabled' in changes || 'retentionDays' in changes) refreshLinkRules(store)
  })
}

const LONGEST_POST_NAME = 30

interface GatePostChanges {
  post?: boolean
  postName?: string
  locationId?: string
}

/** Only of this phone; keeps what is not given. */
export function setGatePost(store: StoreService, { postName, ...changes }: GatePostChanges) {
  store.requirePermission('services.operate')
  const stored = storedGateDevice(store.db)
  // Without a postName this is false and spreads to nothing, which leaves the stored name alone.
  // Where cleanText yields nothing, the usual name is stored.
  const name = postName !== undefined && {
    postName: cleanText(postName, LONGEST_POST_NAME) ?? usualPostName,
  }
  store.db.writeMeta(gateDeviceKey, JSON.stringify({ ...stored, ...changes, ...name }))
}
