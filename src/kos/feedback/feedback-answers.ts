import { isObject, isText, type JsonObject, readJson } from '../../values/json'

/** What a tenant wrote; null: it is damaged, and nothing of it counts. */
export function readFeedbackAnswers(text: string | null): JsonObject | null {
  if (!isText(text)) return {}
  const answers = readJson(text, 'kos_feedback.answers_json')
  return isObject(answers) ? answers : null
}
