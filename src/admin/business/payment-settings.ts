/*
 * Reads and changes the payment settings, which are kept as one JSON object under a single
 * settings key. Reads pass through settingsOf, which turns whatever is stored into a complete
 * PaymentSettings. Writes pass through savePaymentSettings, which hands the current settings to a
 * function and stores the part it returns, together with an audit entry, inside one transaction.
 * The view for the screen adds the picture's bytes, the store-wide discount limit and whether the
 * user may change things.
 */
import type { LocalDb } from '../../db/local-db'
import { writeAudit } from '../../store/audit'
import { businessProfile } from '../../store/business-profile'
import { changeSetting, readSettingObject } from '../../store/settings'
import type { StoreService } from '../../store/store-service'
import { AppError } from '../../values/app-error'
import { isObject, isText, type JsonObject } from '../../values/json'
import { bpsToPercentText } from '../../values/percent'

/** The ways to pay that a phone can offer, in the order in which they are shown. */
const offeredMethods = ['CASH', 'TRANSFER', 'CARD', 'QRIS_STATIC', 'EWALLET', 'OTHER'] as const

export type OfferedMethod = (typeof offeredMethods)[number]

export interface TransferAccount {
  bank: string
  number: string
  holder: string
}

/** How this phone takes money: two phones of a store may differ. */
export interface PaymentSettings {
  enabledMethods: OfferedMethod[]
  transferAccounts: TransferAccount[]
  /** Among the app's files. */
  qrisImagePath: string | null
  /** Money that isn't cash waits for a later check unless the cashier has seen it arrive. */
  requireVerification: boolean
}

const SETTING = 'payments'
const MAX_ACCOUNTS = 10

export const readPaymentSettings = (db: LocalDb) => settingsOf(readSettingObject(db, SETTING))

/**
 * Fills in defaults and drops what doesn't fit. An empty object gives CASH, TRANSFER and
 * QRIS_STATIC, no accounts, no picture and requireVerification true, since only a stored false
 * turns that off.
 */
function settingsOf(stored: JsonObject): PaymentSettings {
  const { enabledMethods, transferAccounts, qrisImagePath, requireVerification } = stored
  return {
    enabledMethods: normalizeMethods(
      Array.isArray(enabledMethods) ? enabledMethods : ['TRANSFER', 'QRIS_STATIC'],
    ),
    transferAccounts: Array.isArray(transferAccounts)
      ? transferAccounts.filter(isObject).map(accountOf)
      : [],
    qrisImagePath: isText(qrisImagePath) ? ownPicturePath(qrisImagePath) : null,
    requireVerification: requireVerification !== false,
  }
}

/** Cash is always taken. */
const normalizeMethods = (codes: readonly unknown[]) =>
  offeredMethods.filter((code) => code === 'CASH' || codes.includes(code))

/**
 * A missing or null field becomes '' and a number becomes its text, so accounts can be compared
 * and joined as strings.
 */
const accountOf = ({ bank, number, holder }: JsonObject): TransferAccount => ({
  bank: String(bank ?? ''),
  number: String(number ?? ''),
  holder: String(holder ?? ''),
})

/** Older settings hold a full path of the phone; whatever else stands there is no picture of ours. */
const ownPicturePath = (path: string) => /qris_\d+\.\w+$/.exec(path)?.[0] ?? null

export interface PaymentSettingsView extends PaymentSettings {
  qrisPicture: Uint8Array | undefined
  /** Of the whole store, unlike the rest. */
  discountPercent: string
  mayChange: boolean
}

/**
 * The file is read only when a path is stored; otherwise qrisPicture is undefined.
 */
export async function paymentSettingsView(store: StoreService): Promise<PaymentSettingsView> {
  const settings = readPaymentSettings(store.db)
  const { qrisImagePath } = settings
  return {
    ...settings,
    discountPercent: bpsToPercentText(businessProfile(store.db).max_cashier_discount_bps),
    mayChange: store.hasPermission('settings.manage'),
    qrisPicture: qrisImagePath ? await store.phone.files.read(qrisImagePath) : undefined,
  }
}

/** Gives the settings as they were before. */
export function savePaymentSettings(
  store: StoreService,
  change: (current: PaymentSettings) => Partial<PaymentSettings>,
): PaymentSettings {
  // Checked before the transaction opens, so after a refusal the change function isn't even
  // called.
  store.requirePermission('settings.manage')
  return store.db.transaction(() => {
    const before = readSettingObject(store.db, SETTING)
    const current = settingsOf(before)
    // The change function runs before anything is written, so an error it throws, such as the
    // account limit, leaves the setting as it was.
    const after = changeSetting(store.db, SETTING, { ...change(current) })
    writeAudit(store, 'UPDATE', 'settings', SETTING, after, { before })
    return current
  })
}

/**
 * Normalizing again keeps the shown order without doubles: CASH and CARD plus TRANSFER gives CASH,
 * TRANSFER, CARD. Turning CASH off has no effect.
 */
export const offerMethod = (store: StoreService, method: OfferedMethod, offered: boolean) =>
  savePaymentSettings(store, ({ enabledMethods }) => ({
    enabledMethods: normalizeMethods(
      offered ? [...enabledMethods, method] : enabledMethods.filter((code) => code !== method),
    ),
  }))

export const setVerification = (store: StoreService, requireVerification: boolean) =>
  void savePaymentSettings(store, () => ({ requireVerification }))

export const addTransferAccount = (store: StoreService, typed: TransferAccount) =>
  savePaymentSettings(store, ({ transferAccounts }) => {
    const account = {
      bank: typed.bank.trim(),
      number: typed.number.trim(),
      holder: typed.holder.trim(),
    }
    // The length is that of the list before adding: at 9 a tenth account still fits, at 10 an
    // eleventh is refused.
    if (transferAccounts.length >= MAX_ACCOUNTS) {
      throw new AppError('VALIDATION', `Paling banyak ${MAX_ACCOUNTS} rekening`)
    }
    if (!account.bank) throw new AppError('VALIDATION', 'Nama bank wajib diisi').at('bank')
    if (!account.number) throw new AppError('VALIDATION', 'Nomor rekening wajib diisi').at('number')
    return { transferAccounts: [...transferAccounts, account] }
  })

export const removeTransferAccount = (store: StoreService, removed: TransferAccount) =>
  savePaymentSettings(store, ({ transferAccounts }) => {
    // Only the first match goes, so one of two identical accounts stays. Without a match the index
    // is -1 and the filter keeps every account.
    const index = transferAccounts.findIndex(
      ({ bank, number, holder }) =>
        bank === removed.bank && number === removed.number && holder === removed.holder,
    )
    return { transferAccounts: transferAccounts.filter((_, i) => i !== index) }
  })
