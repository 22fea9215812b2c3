/** Strings and numbers of a JSON text, none of which is inside of another one. */
const TOKENS = /"(?:[^"\\]|\\.)*"|-?\d[\d.eE+-]*/g

/**
 * The same text for the same data, however it was laid out: members in order, no blanks. 5 and 5.0 stay
 * different numbers, which they are not any more once JavaScript has read them. Without the member
 * `left` of the whole.
 */
export function canonicalJson(json: string, left: string): string {
  // Each text is marked with "s" and each number, as it was written, with "n".
  const marked = json.replace(TOKENS, (token) =>
    token.startsWith('"') ? `"s${token.slice(1)}` : `"n${token}"`,
  )
  const { [`s${left}`]: _, ...whole } = JSON.parse(marked)
  return written(whole)
}

function written(value: unknown): string {
  if (typeof value === 'string') {
    return value.startsWith('n') ? numberText(value.slice(1)) : JSON.stringify(value.slice(1))
  }
  if (Array.isArray(value)) return `[${value.map(written).join(',')}]`
  if (value === null || typeof value !== 'object') return String(value)
  const members = Object.entries(value).sort(([a], [b]) => (a < b ? -1 : 1))
  return `{${members.map(([name, member]) => `${written(name)}:${written(member)}`).join(',')}}`
}

function numberText(token: string) {
  if (/^-?\d+$/.test(token)) return String(BigInt(token))
  const text = String(Number(token))
  return /[.e]/.test(text) ? text : `${text}.0`
}
