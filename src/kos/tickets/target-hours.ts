/** "1,5" → 90 */
export const targetMinutes = (hours: string) => Math.round(hoursOf(hours) * 60)

/**
 * "1,5" becomes 1.5. Blank text is turned into NaN, as Number would read it as 0.
 */
const hoursOf = (typed: string) => Number(typed.trim().replaceAll(',', '.') || Number.NaN)

/**
 * Gives the text to show, or false when the hours will do. A missing value counts as blank and is
 * refused.
 */
export function targetProblem(typed = '') {
  const hours = hoursOf(typed)
  if (!Number.isFinite(hours) || hours <= 0) return 'Isi target respons lebih dari 0 jam'
  // Judged after rounding: 0,01 hours is 0.6 minutes and passes as 1, while 0,005 is 0.3 and
  // rounds to 0.
  return targetMinutes(typed) < 1 && 'Target respons paling singkat 1 menit'
}

/** 90 → "1.5" */
export const targetHours = (minutes: number) =>
  minutes % 60 === 0 ? String(minutes / 60) : (minutes / 60).toFixed(1)
