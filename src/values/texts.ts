/** A typed text, trimmed and cut rather than refused; null when nothing is left. */
export const cleanText = (typed: string | null | undefined, max: number): string | null =>
  (typed ?? '').trim().slice(0, max).trim() || null

/** The same for texts that web pages show, too: without angle brackets. */
export const cleanPublicText = (typed: string | null | undefined, max: number) =>
  cleanText(typed?.replace(/[<>]/g, ''), max)

/** "  Dewi   Lestari " → "Dewi Lestari" */
export const singleBlanks = (typed: string) => typed.trim().replace(/\s+/g, ' ')

/** "Kamar {kamar}" with the room in its place; a place without a value stays as written. */
export const fillPlaceholders = (
  template: string,
  values: Readonly<Record<string, string | number | null | undefined>>,
) =>
  template.replace(/\{(\w+)\}/g, (place, name: string) =>
    Object.hasOwn(values, name) ? String(values[name] ?? place) : place,
  )
