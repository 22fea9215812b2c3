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
 * it goes, unless the owner wrote nothing else.
 */
export function fillWaTemplate(template: string, values: WaTextValues): string {
  const empty = [
    ...(values.rekening === NO_ACCOUNT ? ['{rekening}'] : []),
    ...(values.tautan ? [] : ['{tautan}']),
    ...(values.sisa === null ? ['{sisa}'] : []),
  ]
  const text = empty.reduce(withoutPlace, template) || empty.reduce(withoutWord, template)
  return text.replace(/\{(\w+)\}/g, (place, key: string) =>
    Object.hasOwn(values, key) ? (values[key] ?? '') : place,
  )
}

const withoutPlace = (template: string, place: string) =>
  template.includes(place)
    ? template
        .split('\n')
        .map((line) => (line.includes(place) ? withoutSentence(line, place) : line))
        .filter((line) => line.trim())
        .join('\n')
    : template

const withoutWord = (template: string, place: string) =>
  template
    .replaceAll(place, '')
    .replace(/ +(?=[ .,!?]|$)/gm, '')
    .trim()

const withoutSentence = (line: string, place: string) =>
  line
    .split(/(?<=[.:!?])\s+/)
    .filter((sentence) => !sentence.includes(place) && !announces(sentence, place))
    .join(' ')
    .trim()
    .replace(/\s*:$/, '.')

/** "… ada di tautan pribadi ini:" would send a tenant looking for a link that isn't there. */
const announces = (sentence: string, place: string) =>
  sentence.endsWith(':') && new RegExp(`\\b${place.slice(1, -1)}\\b`, 'i').test(sentence)
