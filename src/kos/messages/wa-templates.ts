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

/** A place that the values don't name stays. Without a link, the sentence that holds it goes. */
export function fillWaTemplate(template: string, values: WaTextValues): string {
  const text = values.tautan ? template : withoutLink(template)
  return text.replace(/\{(\w+)\}/g, (place, key: string) =>
    Object.hasOwn(values, key) ? (values[key] ?? '') : place,
  )
}

const LINK = '{tautan}'

const withoutLink = (template: string) =>
  template.includes(LINK)
    ? template
        .split('\n')
        .map((line) => (line.includes(LINK) ? withoutLinkSentence(line) : line))
        .filter((line) => line.trim())
        .join('\n')
    : template

const withoutLinkSentence = (line: string) =>
  line
    .split(/(?<=[.:!?])\s+/)
    .filter((sentence) => !sentence.includes(LINK) && !announcesLink(sentence))
    .join(' ')
    .trim()
    .replace(/\s*:$/, '.')

/** "… ada di tautan pribadi ini:" would send a tenant looking for a link that isn't there. */
const announcesLink = (sentence: string) => /\btautan\b.*:$/i.test(sentence)
