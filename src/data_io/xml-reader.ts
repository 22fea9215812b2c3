import { maxTextBytes, tooBig } from './import-refusal'
import { longestCell } from './import-sheet'

// A workbook's XML is read by patterns, element names with any prefix. Each pattern stops at the
// next "<", so that a crafted file cannot make the search go over the same text again and again.

/** The XML without its comments, and CDATA written like any other text. */
export function plainXml(xml: string): string {
  const start = /<!--|<!\[CDATA\[/g
  let plain = ''
  let at = 0
  for (let found = start.exec(xml); found; found = start.exec(xml)) {
    const isComment = found[0] === '<!--'
    const from = start.lastIndex
    const end = xml.indexOf(isComment ? '-->' : ']]>', from)
    plain += xml.slice(at, found.index)
    if (end < 0) return plain
    if (!isComment) plain += escaped(xml.slice(from, Math.min(end, from + longestCell)))
    if (plain.length > maxTextBytes) throw tooBig()
    at = end + 3
    start.lastIndex = at
  }
  return plain + xml.slice(at)
}

const escaped = (text: string) => text.replaceAll('&', '&amp;').replaceAll('<', '&lt;')

/** Every element of a name in order, with the text of its tag and its content. */
export function* xmlElements(xml: string, name: string): Generator<[tag: string, content: string]> {
  const open = new RegExp(`<(?:\\w+:)?${name}(?=[\\s/>])([^<>]*)>`, 'g')
  const close = new RegExp(`</(?:\\w+:)?${name}\\s*>`, 'g')
  for (let start = open.exec(xml); start; start = open.exec(xml)) {
    const tag = start[1]!
    if (tag.endsWith('/')) {
      yield [tag, '']
      continue
    }
    close.lastIndex = open.lastIndex
    const end = close.exec(xml)
    if (!end) return
    yield [tag, xml.slice(open.lastIndex, end.index)]
    open.lastIndex = close.lastIndex
  }
}

const attribute = /(?<![\w.:-])([A-Za-z_][\w.:-]*)\s*=\s*(?:"([^"]*)"|'([^']*)')/g

/** Attributes without their prefix, except the "r:" of relationship ids. */
export function xmlAttributes(text: string): Map<string, string> {
  const tag = text.slice(0, longestCell)
  const attributes = new Map<string, string>()
  attribute.lastIndex = 0
  for (let found = attribute.exec(tag); found; found = attribute.exec(tag)) {
    const [, name = '', quoted, value = quoted ?? ''] = found
    const prefix = name.startsWith('r:') ? 0 : name.indexOf(':') + 1
    attributes.set(name.slice(prefix), decodeXmlEntities(value))
  }
  return attributes
}

const runOrReading = /<(?:\w+:)?(?:t(?:\s[^<>]*)?(?<!\/)>([^<]*)|rPh(?=[\s>]))/g
const readingEnd = /<\/(?:\w+:)?rPh\s*>/g

/** The plain text of a rich text: its runs joined, without phonetic readings. */
export function xmlRichText(xml: string): string {
  let text = ''
  runOrReading.lastIndex = 0
  for (;;) {
    const found = runOrReading.exec(xml)
    if (!found || text.length > longestCell) return text
    if (found[1] !== undefined) {
      text += xmlText(found[1])
      continue
    }
    readingEnd.lastIndex = runOrReading.lastIndex
    if (!readingEnd.exec(xml)) return text
    runOrReading.lastIndex = readingEnd.lastIndex
  }
}

/** Spreadsheet programs write a carriage return, for one, as "_x000D_". */
export const xmlText = (text: string) =>
  decodeXmlEntities(text.slice(0, longestCell)).replace(/_x([0-9A-Fa-f]{4})_/g, (_, hex: string) =>
    String.fromCharCode(Number.parseInt(hex, 16)),
  )

const namedEntities = new Map([
  ['amp', '&'],
  ['lt', '<'],
  ['gt', '>'],
  ['quot', '"'],
  ['apos', "'"],
])

export function decodeXmlEntities(text: string): string {
  if (!text.includes('&')) return text
  return text.replace(
    /&(?:#x([0-9a-fA-F]+)|#(\d+)|(amp|lt|gt|quot|apos));/g,
    (_, hex, dec, name) => {
      if (name) return namedEntities.get(name)!
      const code = hex ? Number.parseInt(hex, 16) : Number(dec)
      return code <= 0x10ffff ? String.fromCodePoint(code) : '\ufffd'
    },
  )
}
