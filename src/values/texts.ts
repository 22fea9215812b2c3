/** A typed text, trimmed and cut rather than refused; null when nothing is left. */
export const cleanText = (typed: string | null | undefined, max: number): string | null =>
  (typed ?? '').trim().slice(0, max).trim() || null

/** The same for texts that web pages show, too: without angle brackets. */
export const cleanPublicText = (typed: string | null | undefined, max: number) =>
  cleanText(typed?.replace(/[<>]/g, ''), max)

/** "  Dewi   Lestari " → "Dewi Lestari" */
export const singleBlanks = (typed: string) => typed.trim().replace(/\s+/g, ' ')

/** Of a person, as other phones show it: without signs that nobody sees; undefined when nothing is left. */
export function cleanDisplayName(name: string | null | undefined): string | undefined {
  const invisible = /[\p{Cc}\u00AD\u200B-\u200F\u2028-\u202E\u2060-\u2064\uFEFF]+/gu
  const signs = [...singleBlanks((name ?? '').replace(invisible, ' '))]
  return signs.slice(0, 40).join('').trim() || undefined
}

/** "Kamar {kamar}" with the room in its place; a place without a value stays as written. */
export const fillPlaceholders = (
  template: string,
  values: Readonly<Record<string, string | number | null | undefined>>,
) =>
  template.replace(/\{(\w+)\}/g, (place, name: string) =>
    Object.hasOwn(values, name) ? String(values[name] ?? place) : place,
  )
