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
  const text = withoutEmpty(template, empty) || withoutPlaces(template, empty).replace(/\s*:$/, '.')
  return text.replace(PLACE, (place, key: string) =>
    Object.hasOwn(values, key) ? (values[key] ?? '') : place,
  )
}

const PLACE = /\{(\w+)\}/g

/** A colon with its place on the next line. */
const HEADED = /:\s*\n\s*(?=(\{\w+\})[ .]*$)/gm

const placesIn = (text: string): string[] => text.match(PLACE) ?? []

function withoutEmpty(template: string, empty: ReadonlySet<string>) {
  const emptyIn = (text: string) => placesIn(text).filter((place) => empty.has(place))
  if (emptyIn(template).length === 0) return template
  return template
    .replace(HEADED, (head, place: string) => (empty.has(place) ? ': ' : head))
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

function withoutSentences(line: string, gone: ReadonlySet<string>) {
  const kept: string[] = []
  for (const sentence of line.split(/(?<=[.:!?])\s+/)) {
    const places = placesIn(sentence)
    const left = places.filter((place) => !gone.has(place))
    if (left.length === places.length) kept.push(sentence)
    else if (left.length > 0) kept.push(withoutPlaces(sentence, gone))
    else if (kept.at(-1)?.endsWith(':')) kept.push(...withoutColon(kept.pop()!, places))
  }
  return kept.join(' ').trim()
}

/**
 * What stood before a place that is gone. "Transfer ke:" goes with it, as does "… ada di tautan pribadi ini:",
 * which would send a tenant looking for a link that isn't there.
 */
function withoutColon(before: string, gone: readonly string[]) {
  const isAbout = (place: string) =>
    place === '{rekening}' || new RegExp(`\\b${place.slice(1, -1)}\\b`, 'i').test(before)
  return placesIn(before).length === 0 && gone.some(isAbout) ? [] : [before.replace(/\s*:$/, '.')]
}
