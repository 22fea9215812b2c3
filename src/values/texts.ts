/** A typed text, trimmed and cut rather than refused; null when nothing is left. */
export const cleanText = (typed: string | null | undefined, max: number): string | null =>
  (typed ?? '').trim().slice(0, max).trim() || null
