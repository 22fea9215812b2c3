/**
 * Replaces accented small letters with plain ones. The groups below become a map from accented to
 * plain letter, which `foldLatinLetters` asks for each sign outside ASCII; combining marks are
 * dropped and unknown signs stay.
 */
const accented = {
  a: 'àáâãäåāăą',
  c: 'çćĉċč',
  d: 'ď',
  e: 'èéêëēĕėęě',
  g: 'ĝğġģ',
  h: 'ĥ',
  i: 'ìíîïĩīĭį',
  j: 'ĵ',
  k: 'ķ',
  l: 'ĺļľŀ',
  n: 'ñńņň',
  o: 'òóôõöōŏő',
  r: 'ŕŗř',
  s: 'śŝşš',
  t: 'ţť',
  u: 'ùúûüũūŭůűų',
  w: 'ŵ',
  y: 'ýÿŷ',
  z: 'źżž',
}
const latinFoldTable = new Map(
  Object.entries(accented).flatMap(([plain, letters]) =>
    [...letters].map((letter) => [letter, plain] as const),
  ),
)

/** "káfé" → "kafe"; of small letters only. */
export const foldLatinLetters = (text: string) =>
  text.replace(/[^\0-\x7f]/g, (letter) =>
    /[\u0300-\u036f]/.test(letter) ? '' : (latinFoldTable.get(letter) ?? letter),
  )
