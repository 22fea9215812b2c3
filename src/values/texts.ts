/** A typed text, trimmed and cut rather than refused; null when nothing is left. */
export const cleanText = (typed: string | null | undefined, max: number): string | null =>
  (typed ?? '').trim().slice(0, max).trim() || null

/** The same for texts that web pages show, too: without angle brackets. */
export const cleanPublicText = (typed: string | null | undefined, max: number) =>
  cleanText(typed?.replace(/[<>]/g, ''), max)
