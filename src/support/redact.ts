const rules: [pattern: RegExp, replacement: string][] = [
  [/([?&][\w.[\]-]+=)[^&\s#"'<>]+/g, '$1…'],
  [/\bBearer\s+[\w.~+/=-]+/gi, 'Bearer <token>'],
  [/\beyJ[\w-]+\.[\w-]+(?:\.[\w-]+)?/g, '<token>'],
  [/\b[A-Fa-f0-9]{32,}\b/g, '<token>'],
  [/\b(?=[A-Za-z0-9_-]*\d)(?=[A-Za-z0-9_-]*[A-Za-z])[A-Za-z0-9_-]{40,}/g, '<token>'],
  [/[A-Za-z]:\\Users\\(?:[^\\\n"'<>|:*?]{1,64}(?=\\)|[^\\\s]+)/g, '~'],
  [/\/(?:Users|home)\/[^/\s]+/g, '~'],
  [/(?:content:\/\/|\/storage\/|\/sdcard\/)[^\s"']*/g, '<berkas>'],
  [/[\w.+-]+@[\w-]+\.[\w.-]+/g, '<email>'],
  [/"[^"\n]{1,200}"/g, '"…"'],
  [/“[^”\n]{1,200}”/g, '“…”'],
  [/'[^'\n]{0,100}\s[^'\n]{0,100}'/g, "'…'"],
  [/\b(?:Jl|Jln|Jalan|Gg|Gang|Perum|Komplek|Kompleks)\b\.?\s+[^,;\n"()]{1,80}/g, '<alamat>'],
]

const documentNumberOrPhone =
  /\b([A-Z]{2,6}(?:-[A-Z0-9]{1,4})?-\d{8}-\d{3,6})\b|\+?\(?\d[\d\s()-]{7,}\d/g

// What is longer is cut first: some rules take a hundred times as long for ten times the text.
const MAX_LENGTH = 4_000
/** No rule needs to see more than this at once. */
const LONGEST_FIND = 250

/** Takes secrets and personal data out of a text that is stored for support or sent to it. */
export function redactDiagnosticText(text: string) {
  if (text.length <= MAX_LENGTH) return redact(text)
  const redacted = redact(text.slice(0, MAX_LENGTH))
  // Half a phone number or name is not recognised as one: what depends on where the cut falls goes.
  return commonStart(redacted, redact(text.slice(0, MAX_LENGTH - LONGEST_FIND)))
}

const redact = (text: string) =>
  rules
    .reduce((result, [pattern, replacement]) => result.replace(pattern, replacement), text)
    .replace(
      documentNumberOrPhone,
      (_match, documentNumber?: string) => documentNumber ?? '<angka>',
    )

function commonStart(one: string, other: string) {
  let length = 0
  while (length < one.length && one[length] === other[length]) length++
  return one.slice(0, length)
}
