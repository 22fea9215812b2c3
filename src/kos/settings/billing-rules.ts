/*
 * Builds the form for late fees, reminders, payment account and cash mode, and writes the typed
 * form back. `billingRulesForm` and `writeBillingRules` both read `shownRules`, so a save is
 * compared with the same kind of values the form is built from. `saveBillingRules` checks the
 * permission and the typed values first, then runs the write in a transaction or hands it to
 * `changeAfterPin`. Results go to the kos settings, the billing setting and the cash mode.
 * `payInfoChangeAllowed` settles both the PIN question and whether the account is written.
 */
import {
  billingConfig,
  billingPayInfo,
  billingSettings,
  isLateMode,
  type LateMode,
} from '../../billing/billing-settings'
import { nowIso } from '../../db/clock'
import { findRow } from '../../db/rows'
import { changeCashMode } from '../../pos/cash/cash-mode'
import { type CashMode, kosCashMode } from '../../pos/cash/kos-cash'
import { writeAudit } from '../../store/audit'
import { changeAfterPin } from '../../store/pin'
import { changeSetting } from '../../store/settings'
import type { StoreService } from '../../store/store-service'
import { AppError } from '../../values/app-error'
import type { JsonObject } from '../../values/json'
import { bpsToPercentText, percentToBps } from '../../values/percent'
import { effectiveKosSettings, kosDefaults } from './effective-settings'
import { saveKosSettings, storedKosSetting } from './kos-settings'

export type PayInfo = ReturnType<typeof billingPayInfo>

/**
 * These keys decide both what counts as an account change and what is saved, so a field left out
 * here would be neither compared nor written.
 */
const payInfoKeys = ['bank', 'account', 'holder', 'qris'] as const

export interface BillingRules extends PayInfo {
  lateMode: string
  lateAmountIdr: number
  /** "2,5" */
  latePercent: string
  /** 0: no limit. */
  lateCapIdr: number
  /** In days from the due date. */
  reminderSteps: number[]
  meterPhotoRequired: boolean
  guardTransfer: boolean
  cashMode: CashMode
}

export function billingRulesForm(store: StoreService) {
  const { db } = store
  const { late, ...switches } = shownRules(store)
  const values: BillingRules = {
    lateMode: late.mode,
    lateAmountIdr: late.amount_idr,
    latePercent: late.bps ? bpsToPercentText(late.bps) : '',
    lateCapIdr: late.cap_idr,
    ...switches,
    ...billingPayInfo(db),
    cashMode: kosCashMode(db),
  }
  // Kept out of `values`, so a suggestion is not mistaken for an amount that is already set.
  const { amount_idr, cap_idr } = billingConfig.defaultTerms.late_suggested
  return {
    values,
    dueText: dueText(store),
    lateModes: billingConfig.lateModes.map(({ code, label }) => ({
      value: code,
      label,
      amountLabel: lateAmountLabels[code],
    })),
    suggestedLate: { lateAmountIdr: amount_idr, lateCapIdr: cap_idr },
    canManage: store.hasPermission('settings.manage'),
    isOwner: store.session.systemRole === 'OWNER',
  }
}

/** null: it has no amount of its own. */
const lateAmountLabels: Record<LateMode, string | null> = {
  OFF: null,
  PER_DAY: 'Denda per hari',
  ONCE: 'Denda sekali',
  PERCENT: null,
}

/**
 * Stored late terms lie over the defaults key by key, so a stored object without `cap_idr` still
 * gets one. The two switches count as on only when stored as exactly true.
 */
function shownRules({ db }: StoreService) {
  const { meterPhotoRequired, guardTransfer } = storedKosSetting(db)
  return {
    late: { ...billingConfig.defaultTerms.late, ...effectiveKosSettings(db).late },
    meterPhotoRequired: meterPhotoRequired === true,
    guardTransfer: guardTransfer === true,
    reminderSteps: billingSettings(db).reminderSteps,
  }
}

/** "Ikut tanggal masuk · tenggang 3 hari" */
function dueText({ db }: StoreService) {
  const { dueRule, fixedDay, graceDays } = effectiveKosSettings(db)
  const defaults = kosDefaults()
  const due =
    dueRule === 'FIXED_DAY'
      ? `Tanggal ${fixedDay ?? defaults.fixedDay} serentak`
      : 'Ikut tanggal masuk'
  // `??` keeps a stored grace of 0 days; only a missing or null value falls back to the default.
  return `${due} · tenggang ${graceDays ?? defaults.graceDays} hari`
}

/**
 * When bills fall due is left to the rent rules. Everything is saved or nothing is, the way of
 * recording cash included. The PIN is only asked for where tenants would pay to another account.
 */
export async function saveBillingRules(store: StoreService, typed: BillingRules, pin = '') {
  store.requirePermission('settings.manage')
  // Invalid terms or steps throw here, before a PIN is checked or anything is written.
  const rules = { ...typed, late: checkedLate(typed), steps: checkedSteps(typed.reminderSteps) }
  const save = () => writeBillingRules(store, rules)
  if (!payInfoChangeAllowed(store, typed)) return store.db.transaction(save)
  const { db, session } = store
  const check = {
    read: () => findRow(db, 'users', session.userId),
    pin: pin.trim(),
    wrongPin: new AppError('PIN_WRONG', 'PIN salah').at('pin'),
  }
  return changeAfterPin(db, check, save)
}

type LateTerms = typeof billingConfig.defaultTerms.late

function checkedLate(typed: BillingRules): LateTerms {
  const { lateMode: mode, lateAmountIdr, lateCapIdr: cap_idr } = typed
  if (!isLateMode(mode)) {
    throw new AppError('INVALID', 'Jenis denda tidak dikenal')
  }
  const isPercent = mode === 'PERCENT'
  // PERCENT drops a leftover amount and the other modes drop the percentage: "2,5" with an old
  // amount of 5000 gives `amount_idr` 0 and `bps` 250.
  const amount_idr = isPercent ? 0 : lateAmountIdr
  const bps = isPercent ? percentToBps(typed.latePercent) || 0 : 0
  // `isSafeInteger` also turns away NaN and fractions. The cap is checked in every mode, even OFF.
  if (![amount_idr, bps, cap_idr].every((value) => Number.isSafeInteger(value) && value >= 0)) {
    throw new AppError('INVALID', 'Nominal denda tidak valid')
  }
  // PER_DAY and ONCE are the modes with a label, so only they need an amount above 0; OFF passes
  // with 0.
  if (lateAmountLabels[mode] && amount_idr === 0) {
    throw new AppError('INVALID', 'Isi nominal denda').at('lateAmountIdr')
  }
  if (isPercent && bps === 0) throw new AppError('INVALID', 'Isi persen denda').at('latePercent')
  return { mode, amount_idr, bps, cap_idr }
}

function checkedSteps(typed: readonly number[]) {
  // Duplicates go and the rest sorts by value: [7, -3, 7, 10] becomes [-3, 7, 10], where the
  // default text order would put 10 before 7. An empty list passes.
  const steps = [...new Set(typed)].sort((a, b) => a - b)
  if (!steps.every((step) => Number.isInteger(step) && step >= -30 && step <= 60)) {
    throw new AppError('INVALID', 'Langkah pengingat -30 sampai 60 hari')
  }
  return steps
}

/** Whether tenants would be told to pay elsewhere, which only the owner may decide. */
export function payInfoChangeAllowed(store: StoreService, typed: PayInfo): boolean {
  const stored = billingPayInfo(store.db)
  // Spaces typed around unchanged text do not count as a change. False comes back before the role
  // is looked at, which lets somebody other than the owner save the remaining rules.
  if (payInfoKeys.every((key) => typed[key].trim() === stored[key])) return false
  if (store.session.systemRole !== 'OWNER') {
    throw new AppError('FORBIDDEN', 'Hanya Pemilik yang bisa mengganti rekening')
  }
  return true
}

function writeBillingRules(
  store: StoreService,
  { late, steps, ...typed }: BillingRules & { late: LateTerms; steps: number[] },
) {
  const { db } = store
  if (typed.cashMode !== kosCashMode(db)) changeCashMode(store, typed.cashMode)
  const payInfo = Object.fromEntries(payInfoKeys.map((key) => [key, typed[key].trim()]))
  if (payInfoChangeAllowed(store, typed)) {
    saveKosSettings(store, { payInfo, payInfoChangedAt: nowIso() })
    const { bank, holder } = payInfo
    writeAudit(store, 'KOS_PAYINFO_CHANGE', 'settings', null, { bank, holder })
  }
  // What was only shown may be a default, of which another phone has something else by now.
  const { meterPhotoRequired, guardTransfer } = typed
  const rules = { late, meterPhotoRequired, guardTransfer, reminderSteps: steps }
  // `late` is compared and saved as one object, while `reminderSteps` is split off because it
  // lives in the billing setting.
  const { reminderSteps, ...ofKos } = changesIn(rules, shownRules(store))
  saveKosSettings(store, ofKos)
  if (reminderSteps) changeSetting(db, billingConfig.setting, { reminderSteps })
  writeAudit(store, 'KOS_BILLING_SETTINGS', 'settings', null, { late: late.mode, steps })
}

/**
 * Compares by JSON text, so arrays and objects match by content and key order counts. Steps [-3,
 * 0] against [-3, 0] drop out; against [-3] they are kept.
 */
const changesIn = (typed: JsonObject, present: JsonObject): JsonObject =>
  Object.fromEntries(
    Object.entries(typed).filter(
      ([name, value]) => JSON.stringify(value) !== JSON.stringify(present[name]),
    ),
  )
