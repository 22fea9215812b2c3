export type JsonObject = Record<string, unknown>

type Listener = (error: Error) => void

let report: Listener = (error) => console.error(error)
const reported = new Set<string>()

/** Each listener hears of every damaged source once. */
export function onDamagedJson(listener: Listener) {
  report = listener
  reported.clear()
}

/**
 * Reads a JSON column or setting. Damaged text reads as nothing and is reported once, so that one
 * bad row never takes a screen down. `source` names the column or setting, never its content.
 */
export function readJson(text: unknown, source: string): unknown {
  if (typeof text !== 'string' || text === '') return undefined
  try {
    return JSON.parse(text)
  } catch {
    if (!reported.has(source)) {
      reported.add(source)
      report(new Error(`Damaged JSON in ${source}`))
    }
    return undefined
  }
}

export const isObject = (value: unknown): value is JsonObject =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

export function readJsonObject(text: unknown, source: string): JsonObject {
  const value = readJson(text, source)
  return isObject(value) ? value : {}
}

export function readJsonList(text: unknown, source: string): unknown[] {
  const value = readJson(text, source)
  return Array.isArray(value) ? value : []
}

export const isText = (value: unknown): value is string => typeof value === 'string' && value !== ''

export const textOrNull = (value: unknown) => (isText(value) ? value : null)
