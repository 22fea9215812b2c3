import { isText, type JsonObject } from '../../values/json'

export interface RoundPlace {
  /** Of the line that is shown. */
  key: string
  typed: string
}

interface RoundLine {
  key: string
  isDone: boolean
}

/** A round that was broken off today goes on with what was typed, or else at the next open meter. */
export function placeToGoOn(
  lines: readonly RoundLine[],
  kept: JsonObject,
  today: string,
): RoundPlace {
  const place = kept.on === today ? lines.findIndex(({ key }) => key === kept.key) : -1
  if (place >= 0 && isText(kept.typed)) return { key: lines[place]!.key, typed: kept.typed }
  const ahead = [...lines.slice(Math.max(place, 0)), ...lines.slice(0, Math.max(place, 0))]
  const next = ahead.find(({ isDone }) => !isDone) ?? lines[0]
  return { key: next?.key ?? '', typed: '' }
}
