import { moduleCatalog } from '../catalog/module-catalog'
import type { LocalDb } from '../db/local-db'
import { readSettingObject } from '../store/settings'
import type { JsonObject } from '../values/json'

export const billingConfig = moduleCatalog.billing

/** How a late fee is worked out. Each has its sum, its words in the contract and its field in the settings. */
export type LateMode = (typeof billingConfig.lateModes)[number]['code']

export const isLateMode = (code: unknown): code is LateMode =>
  billingConfig.lateModes.some((mode) => mode.code === code)

export type BillingSettings = typeof billingConfig.defaultSettings & JsonObject

/** What the owner saved, over the defaults. */
export const billingSettings = (db: LocalDb): BillingSettings => ({
  ...structuredClone(billingConfig.defaultSettings),
  ...readSettingObject(db, billingConfig.setting),
})

/** Where tenants pay to; a text that is missing is empty. */
export function billingPayInfo(db: LocalDb) {
  const { payInfo } = readSettingObject(db, 'kos')
  const text = (key: string) => {
    const value = (payInfo as JsonObject | null | undefined)?.[key]
    return typeof value === 'string' ? value.trim() : ''
  }
  return {
    bank: text('bank'),
    account: text('account'),
    holder: text('holder'),
    qris: text('qris'),
  }
}

const labelIn = (list: readonly { code: string; label: string }[], code: string) =>
  list.find((entry) => entry.code === code)?.label ?? code

export const lineKindLabel = (kind: string) => labelIn(billingConfig.lineKinds, kind)
export const paymentMethodLabel = (method: string) => labelIn(billingConfig.paymentMethods, method)
