// One sign for one sign, so that columns stay aligned on paper: "…" becomes a single dot.
const lookalikes: Record<string, string> = {
  A: 'ÀÁÂÃÄÅ',
  a: 'àáâãäå',
  E: 'ÈÉÊË',
  e: 'èéêë',
  I: 'ÌÍÎÏ',
  i: 'ìíîï',
  O: 'ÒÓÔÕÖ',
  o: 'òóôõö',
  U: 'ÙÚÛÜ',
  u: 'ùúûü',
  N: 'Ñ',
  n: 'ñ',
  C: 'Ç',
  c: 'ç',
  x: '×',
  '-': '·‐‑‒–—―−',
  '*': '•',
  '.': '…',
  "'": '‘’‚′',
  '"': '“”„″«»',
  '2': '²',
  '3': '³',
  ' ': '\u00a0\u2009\u202f', // spaces that must not break, as number formatters write them
}

const asciiOf = new Map(
  Object.entries(lookalikes).flatMap(([ascii, signs]) =>
    Array.from(signs, (sign) => [sign, ascii]),
  ),
)

const foldSign = (sign: string) => asciiOf.get(sign) ?? (/^[ -~]$/.test(sign) ? sign : '?')

/** The text in printable ASCII, with exactly one character for each code point. */
export const asciiText = (text: string) => Array.from(text, foldSign).join('')

export const foldToAscii = (text: string) =>
  Uint8Array.from(asciiText(text), (sign) => sign.charCodeAt(0))
