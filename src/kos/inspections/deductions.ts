import { type InspectionBundle, type InspectionItem, itemPhotoIds } from './inspection-records'

/** What is known about something that a tenant may have to pay for. */
export interface DeductionCheck {
  code: string
  label: string
  /** null: it wasn't looked at. */
  conditionAtMoveIn: string | null
  conditionNow: string | null
  note: string | null
  amountIdr: number
  photos: number
}

/** Of all rows of a check, also of those that nothing is proposed for. */
export const deductionChecks = (bundle: InspectionBundle): DeductionCheck[] =>
  bundle.items.map((item) => deductionCheck(bundle, item))

export const deductionCheck = (
  { moveInItems }: Pick<InspectionBundle, 'moveInItems'>,
  item: InspectionItem,
): DeductionCheck => ({
  code: item.code,
  label: item.label,
  conditionAtMoveIn: moveInItems.get(item.code)?.condition ?? null,
  conditionNow: item.condition,
  note: item.note,
  amountIdr: item.deduct_idr ?? 0,
  photos: itemPhotoIds(item).length,
})

export const deductionProblemTexts = {
  NEGATIVE: 'Nominal tidak valid',
  TOKEN_NO_DEDUCT: 'Kamar token tidak dipotong listrik. Pakai baris lain dengan alasan.',
  NOT_DAMAGED: 'Pilih Rusak baru atau Hilang dulu',
  ALREADY_DAMAGED: 'Sudah rusak saat masuk',
  NO_PHOTO: 'Tambahkan foto dulu',
  NO_REASON: 'Tulis alasannya',
}

export type DeductionProblem = keyof typeof deductionProblemTexts

export const MIN_REASON = 3

/** Why a tenant can't be charged with it, if there is a reason. */
export function deductionProblem(
  check: DeductionCheck,
  electricityMode: string,
): DeductionProblem | undefined {
  const { code, conditionAtMoveIn: before, conditionNow: now, note, amountIdr, photos } = check
  const isElectricity = code === 'token_kwh' || code === 'meter_listrik'
  if (amountIdr < 0) return 'NEGATIVE'
  if (electricityMode === 'TOKEN' && isElectricity) return 'TOKEN_NO_DEDUCT'
  if (now !== 'RUSAK_BARU' && now !== 'HILANG') return 'NOT_DAMAGED'
  // What was damaged can still get lost, but not be damaged anew.
  if (before === 'HILANG' || (now === 'RUSAK_BARU' && isDamagedCondition(before))) {
    return 'ALREADY_DAMAGED'
  }
  if (photos < 1) return 'NO_PHOTO'
  if ((note ?? '').trim().length < MIN_REASON) return 'NO_REASON'
  return undefined
}

export const isDamagedCondition = (condition: string | null | undefined) =>
  condition === 'RUSAK_RINGAN' || condition === 'RUSAK' || condition === 'HILANG'
