import { foldLatinLetters } from '../../values/latin-letters'
import { type StoreCategoryType, storeCategoryLabel, storeCategoryTypes } from './store-categories'

/** "Cuci-motor" → "cuci motor" */
export const foldSearchText = (text: string) =>
  foldLatinLetters(text.toLowerCase())
    .replace(/[^a-z0-9]+/g, ' ')
    .trim()

const wordsOf = (text: string) => foldSearchText(text).split(' ').filter(Boolean)

/** By rank: the type's own name, then what else it is called, then its group. */
const namesOf = ({ code, group, label, keywords }: StoreCategoryType) => [
  [label],
  [...keywords, code.slice(group.length + 1)],
  [storeCategoryLabel(group)],
]

const rankedTypes = storeCategoryTypes.map((type) => ({
  code: type.code,
  ranks: namesOf(type).map((names) => names.map(wordsOf)),
}))

/** Codes of the types that people may mean, best first. */
export function searchStoreTypes(text: string): string[] {
  const typed = wordsOf(text)
  if (typed.length === 0) return []
  const isMeant = (words: string[]) =>
    typed.every((start) => words.some((word) => word.startsWith(start)))
  return rankedTypes
    .map(({ code, ranks }) => ({ code, rank: ranks.findIndex((names) => names.some(isMeant)) }))
    .filter(({ rank }) => rank >= 0)
    .sort((a, b) => a.rank - b.rank)
    .map(({ code }) => code)
}

/** What a picker offers: all types, or those that are searched, as far as the filter takes them. */
export function storeTypeChoices(search: string, isOffered: (code: string) => boolean) {
  const codes = search.trim()
    ? searchStoreTypes(search)
    : storeCategoryTypes.map(({ code }) => code)
  return codes.filter(isOffered)
}
