/** 1150 basis points → "11,5" */
export const bpsToPercentText = (bps: number) => String(bps / 100).replace('.', ',')

/** "11,5" or "11.5" → 1150, an empty field → 0. What is no number passes no `isShare`. */
export const percentToBps = (typed: string) =>
  Math.round(Number(typed.trim().replace(',', '.')) * 100)

/** From nothing to the whole. */
export const isShare = (bps: number) => bps >= 0 && bps <= 10_000
