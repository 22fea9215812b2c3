import { moduleCatalog } from '../../catalog/module-catalog'
import type { LocalDb } from '../../db/local-db'
import { isObject, isText } from '../../values/json'
import { storedKosSetting } from '../settings/kos-settings'

const { waTexts } = moduleCatalog.kos

export type WaTextKey = keyof typeof waTexts

/** The chat text for an occasion: in the owner's own words, or else in the app's. */
export function billingWaTemplate(db: LocalDb, key: WaTextKey): string {
  const { waTexts: own } = storedKosSetting(db)
  const text = isObject(own) ? own[key] : undefined
  return isText(text) && text.trim() ? text : waTexts[key]
}

/** What stands in the places of a template; "tautan" is the tenant's own web page. */
export type WaTextValues = Record<string, string | null | undefined>

/** What `rekening` says while no account is set. */
export const NO_ACCOUNT = '-'

/**
 * A place that the values don't name stays. Without a link, an account or a rest, the sentence that holds
 * nothing else goes, unless the owner wrote no other. One that also says something else loses only the place.
 */
export function fillWaTemplate(template: string, values: WaTextValues): string {
  const empty = new Set([
    ...(values.rekening === NO_ACCOUNT ? ['{rekening}'] : []),
    ...(values.tautan ? [] : ['{tautan}']),
    ...(values.sisa === null ? ['{sisa}'] : []),
  ])
  const text = withoutEmpty(template, empty) || withoutPlaces(template, empty)
  return text.replace(PLACE, (place, key: string) =>
    Object.hasOwn(values, key) ? (values[key] ?? '') : place,
  )
}

const PLACE = /\{(\w+)\}/g

const placesIn = (text: string): string[] => text.match(PLACE) ?? []

function withoutEmpty(template: string, empty: ReadonlySet<string>) {
  const emptyIn = (text: string) => placesIn(text).filter((place) => empty.has(place))
  if (emptyIn(template).length === 0) return template
  return template
    .split('\n')
    .map((line) => {
      const gone = emptyIn(line)
      return gone.length > 0 ? withoutSentences(line, new Set(gone)) : line
    })
    .filter((line) => line.trim())
    .join('\n')
}

const withoutPlaces = (text: string, gone: ReadonlySet<string>) =>
  [...gone]
    .reduce((rest, place) => rest.replaceAll(place, ''), text)
    .replace(/ +(?=[ .,!?]|$)/gm, '')
    .trim()

const withoutSentences = (line: string, gone: ReadonlySet<string>) =>
  line
    .split(/(?<=[.:!?])\s+/)
    .flatMap((sentence) => {
      const places = placesIn(sentence)
      if (!places.some((place) => gone.has(place))) return announces(sentence, gone) ? [] : sentence
      return places.every((place) => gone.has(place)) ? [] : withoutPlaces(sentence, gone)
    })
    .join(' ')
    .trim()
    .replace(/\s*:$/, '.')

/** "… ada di tautan pribadi ini:" would send a tenant looking for a link that isn't there. */
const announces = (sentence: string, gone: ReadonlySet<string>) =>
  sentence.endsWith(':') &&
  [...gone].some((place) => new RegExp(`\\b${place.slice(1, -1)}\\b`, 'i').test(sentence))
