/** An Indonesian mobile number as "+62…", or null when the text is none. */
export function normalizeIdPhone(text: string | null): string | null {
  const digits = /^(?:\+?62|0|(?=8))([1-9][0-9]{7,11})$/.exec((text ?? '').replace(/[\s().-]/g, ''))
  return digits && `+62${digits[1]}`
}
