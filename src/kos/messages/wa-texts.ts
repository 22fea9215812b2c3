/*
 * Supplies the form for the chat texts and stores what was typed there. The form shows the text in
 * effect, whether the owner's or the app's; on saving, `checkedText` turns whatever should follow
 * the app's own text into an empty string, and that key is then deleted. Unchanged texts are thus
 * not frozen into the settings by a save.
 */
import { moduleCatalog } from '../../catalog/module-catalog'
import type { StoreService } from '../../store/store-service'
import { AppError } from '../../values/app-error'
import { isObject } from '../../values/json'
import { saveKosSettings, storedKosSetting } from '../settings/kos-settings'
import { billingWaTemplate, type WaTextKey } from './wa-templates'

const { waTexts: defaults } = moduleCatalog.kos

const MAX_LENGTH = 1000

/**
 * Decides what the form offers, not what may be saved: `checkedText` accepts any key of the
 * catalog.
 */
const edited = [
  { key: 'bill', label: 'Tagihan' },
  { key: 'billUpdated', label: 'Tagihan diperbarui' },
  { key: 'reminderBefore', label: 'Pengingat sebelum jatuh tempo' },
  { key: 'reminderDue', label: 'Pengingat hari jatuh tempo' },
  { key: 'reminderLate', label: 'Pengingat telat' },
  { key: 'receipt', label: 'Kuitansi' },
  { key: 'leaseEnding', label: 'Kontrak akan habis' },
  { key: 'token', label: 'Pengingat token' },
  { key: 'booking', label: 'Tanda jadi' },
  { key: 'welcome', label: 'Selamat datang' },
] as const satisfies { key: WaTextKey; label: string }[]

export type WaTexts = Record<(typeof edited)[number]['key'], string>

export function waTextsForm(store: StoreService) {
  const texts = edited.map(({ key }) => [key, billingWaTemplate(store.db, key)])
  return {
    texts: [...edited],
    values: Object.fromEntries(texts) as WaTexts,
    canManage: store.hasPermission('settings.manage'),
  }
}

/** A text that is emptied, or the same as the app's own, follows the app's own again. */
export function saveWaTexts(store: StoreService, typed: Partial<WaTexts>) {
  store.requirePermission('settings.manage')
  store.db.transaction(() => {
    const { waTexts: stored } = storedKosSetting(store.db)
    // Begins with a copy of the stored texts, so keys that `typed` leaves out are kept. Spreading
    // `false` adds nothing when none are stored.
    const own = { ...(isObject(stored) && stored) }
    for (const [key, text] of Object.entries(typed)) {
      const ownText = checkedText(key, text)
      if (ownText) own[key] = ownText
      else delete own[key]
    }
    saveKosSettings(store, { waTexts: own })
  })
}

function checkedText(key: string, typed: string) {
  if (!Object.hasOwn(defaults, key)) throw new AppError('INVALID', 'Teks WA tidak dikenal')
  const text = typed.trim()
  // Measured after trimming: 1000 characters pass, 1001 throw, and the transaction ends before
  // anything is saved.
  if (text.length > MAX_LENGTH) {
    throw new AppError('INVALID', `Teks WA paling panjang ${MAX_LENGTH} huruf`).at(key)
  }
  return text === defaults[key as WaTextKey] ? '' : text
}
