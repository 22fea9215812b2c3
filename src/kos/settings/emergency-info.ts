/*
 * Keeps the house's emergency texts, phone numbers and photos in the comfort settings and fills
 * announcement templates from them. `loadEmergencyInfo` gives the view with defaults, on which the
 * form and the templates build. The two saving methods read the stored `emergency` object without
 * defaults, change their own keys and write it back whole, because `updateComfortSettings`
 * replaces top-level keys. A photo also has a row in `kos_photos` and a file, which change along
 * with the setting.
 */
import { moduleCatalog } from '../../catalog/module-catalog'
import { appClock, nowIso } from '../../db/clock'
import type { LocalDb } from '../../db/local-db'
import { changeRow, findRow } from '../../db/rows'
import type { StoreService } from '../../store/store-service'
import { plainPhone } from '../../values/account-rules'
import { AppError, notFound } from '../../values/app-error'
import { clockText } from '../../values/days'
import { isObject, isText, type JsonObject } from '../../values/json'
import { fillPlaceholders } from '../../values/texts'
import { insertKosPhoto, kosPhotoPath, saveKosPhoto } from '../photos/kos-photos'
import { kosComfortSettings, storedComfortSetting, updateComfortSettings } from './comfort-settings'

const { announcementTemplates, emergencyNumbers } = moduleCatalog.kos

/**
 * Applied after trimming and after angle brackets are removed; phone numbers are cut at it too.
 */
const MAX_LENGTH = 300

const textKeys = ['assembly', 'apar', 'firstAid', 'exits', 'hospital'] as const
const photoKeys = ['assembly', 'apar', 'firstAid'] as const

export type EmergencyPhotoKey = (typeof photoKeys)[number]

export interface EmergencyForm extends Record<(typeof textKeys)[number], string> {
  guardPhone: string
  ownerPhone: string
  showOwnerPhone: boolean
}

/** What everybody in the house may see. */
export function loadEmergencyInfo(db: LocalDb) {
  const settings = kosComfortSettings(db)
  const emergency = objectOr(settings.emergency)
  const { numbers } = emergency
  // An empty list of numbers falls back to the one in the catalogue. The owner's number is null
  // unless showing it was switched on.
  return {
    ...emergency,
    photos: { ...objectOr(emergency.photos) },
    numbers: Array.isArray(numbers) && numbers.length > 0 ? numbers : emergencyNumbers,
    guardPhone: textOr(settings.guardPhone),
    ownerPhone: settings.showOwnerPhone === true ? textOr(settings.ownerPhone) : null,
  } as JsonObject & {
    photos: JsonObject
    numbers: typeof emergencyNumbers
    guardPhone: string
    ownerPhone: string | null
  }
}

const objectOr = (value: unknown): JsonObject => (isObject(value) ? value : {})
const textOr = (value: unknown) => (isText(value) ? value : '')

export function emergencyForm(store: StoreService) {
  const { db } = store
  const info = loadEmergencyInfo(db)
  // The form needs the owner's number even while it is hidden, when `loadEmergencyInfo` gives null
  // for it.
  const { ownerPhone, showOwnerPhone } = kosComfortSettings(db)
  const texts = textKeys.map((key) => [key, textOr(info[key])])
  return {
    values: {
      ...Object.fromEntries(texts),
      guardPhone: info.guardPhone,
      ownerPhone: textOr(ownerPhone),
      showOwnerPhone: showOwnerPhone === true,
    } as EmergencyForm,
    withPhoto: photoKeys.filter((key) => info.photos[key]),
    canManage: store.hasPermission('settings.manage'),
  }
}

export function saveEmergencyForm(store: StoreService, typed: EmergencyForm) {
  store.requirePermission('settings.manage')
  const texts = textKeys.map((key) => [key, plainText(typed[key])])
  // Spreading the stored object first keeps its photos and numbers, which the form does not send.
  store.db.transaction(() =>
    updateComfortSettings(store, {
      emergency: { ...storedEmergency(store.db), ...Object.fromEntries(texts) },
      guardPhone: plainText(plainPhone(typed.guardPhone)),
      ownerPhone: plainText(plainPhone(typed.ownerPhone)),
      showOwnerPhone: typed.showOwnerPhone,
    }),
  )
}

/** The texts also stand on the tenants' web pages. */
const plainText = (typed: string) => typed.trim().replace(/[<>]/g, '').slice(0, MAX_LENGTH).trim()

/**
 * Leaves the defaults out, so that saving does not turn them into stored values.
 */
const storedEmergency = (db: LocalDb) => objectOr(storedComfortSetting(db).emergency)

/** A new picture takes the place of the one before. */
export async function saveEmergencyInfo(
  store: StoreService,
  key: EmergencyPhotoKey,
  picture: Uint8Array,
): Promise<string> {
  store.requirePermission('settings.manage')
  if (!photoKeys.includes(key)) throw new AppError('INVALID', 'Foto tidak dikenal')
  const { db, phone } = store
  const { id, replaced } = await saveKosPhoto(phone.files, [picture], ([photo]) =>
    db.transaction(() => {
      insertKosPhoto(db, photo!, {
        owner_type: 'EMERGENCY_INFO',
        owner_id: key,
        kind: key,
        cloud: 1,
        show_on_link: 1,
      })
      // Read inside the transaction, so that a change made before it starts is not overwritten.
      const emergency = storedEmergency(db)
      const photos = objectOr(emergency.photos)
      const replaced = removePhotoRow(db, photos[key])
      updateComfortSettings(store, {
        emergency: { ...emergency, photos: { ...photos, [key]: photo!.id } },
      })
      return { id: photo!.id, replaced }
    }),
  )
  // The old file goes last: if the transaction fails, the setting still points to a photo whose
  // file was not removed.
  if (replaced) await phone.files.remove(kosPhotoPath(replaced))
  return id
}

/**
 * Marks the row deleted and returns its id, which tells the caller that there is a file to remove.
 * An id that is no text, has no row, belongs to another owner type or is already deleted gives
 * undefined and changes nothing.
 */
function removePhotoRow(db: LocalDb, id: unknown) {
  const photo = isText(id) ? findRow(db, 'kos_photos', id) : undefined
  if (photo?.owner_type !== 'EMERGENCY_INFO' || photo.deleted_at) return
  changeRow(db, 'kos_photos', photo, { deleted_at: nowIso() })
  return photo.id
}

/** An announcement with what is known of the house filled in. */
export function fillEmergencyTemplate(db: LocalDb, code: string) {
  const template = announcementTemplates.find((entry) => entry.code === code)
  if (!template) throw notFound('Templat')
  const { title, level, body } = template
  // The keys are the placeholder names used in template bodies. Without an assembly point the
  // words `titik kumpul` stand in, so the sentence still reads.
  const places = {
    tempat: 'gedung',
    titik_kumpul: textOr(loadEmergencyInfo(db).assembly).trim() || 'titik kumpul',
    jam: clockText(appClock(), '.'),
    perkiraan: 'belum diketahui',
  }
  return {
    title,
    level,
    body: fillPlaceholders(body, places),
  }
}
