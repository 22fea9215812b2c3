import { normaliseChoiceText } from '../../data_io/import-cells'

/** How people write the units of a shop. */
const unitWords: Record<string, readonly string[]> = {
  kg: ['kg', 'kilo', 'kilogram', 'kgs'],
  // biome-ignore format: one line like the others
  pcs: ['pcs', 'pc', 'buah', 'bh', 'biji', 'potong', 'ptg', 'helai', 'lembar', 'item'],
  g: ['g', 'gr', 'gram'],
  l: ['l', 'ltr', 'liter', 'litre'],
  ml: ['ml', 'mililiter'],
  m: ['m', 'meter', 'mtr'],
  pak: ['pak', 'pack', 'pck', 'bungkus', 'bks'],
  box: ['box', 'dus', 'kotak', 'karton', 'ctn'],
  botol: ['botol', 'btl', 'bottle'],
  set: ['set'],
  unit: ['unit'],
  porsi: ['porsi', 'prs'],
  gelas: ['gelas', 'cup'],
}

const measured = new Set(['kg', 'g', 'l', 'ml', 'm'])

/** "Kilo" → "kg"; nothing for a word that is none of these. */
const canonicalCode = (text: string) => {
  const word = normaliseChoiceText(text)
  return Object.keys(unitWords).find((code) => unitWords[code]!.includes(word))
}

interface KnownUnit {
  code: string
  name: string
}

export function findUnit<Unit extends KnownUnit>(units: readonly Unit[], text: string) {
  const isCalled = ({ code, name }: Unit, words: readonly string[]) =>
    words.includes(code.toLowerCase()) || words.includes(name.toLowerCase())
  const code = canonicalCode(text)
  return (
    units.find((unit) => isCalled(unit, [text.toLowerCase()])) ??
    (code && units.find((unit) => isCalled(unit, unitWords[code]!))) ??
    undefined
  )
}

/** The unit to add for a word that no unit of the store has. */
export function newUnitOf(text: string) {
  const code = canonicalCode(text) ?? text.toLowerCase()
  return { code, name: text, fractional: measured.has(code) }
}
