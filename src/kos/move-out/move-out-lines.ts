import { isObject, isText, readJsonObject } from '../../values/json'
import type { MoveOut } from './move-out-notice'
import type { MoveOutLine } from './settlement'

/** What a saved settlement keeps of its computation; empty without one. */
export function readMoveOutLines(moveOut: Pick<MoveOut, 'lines_json'> | undefined) {
  const stored = readJsonObject(moveOut?.lines_json, 'kos_moveouts.lines_json')
  const { choices, lines, sentence, hash, left, questions } = stored
  return {
    choices: isObject(choices) ? choices : {},
    lines: (Array.isArray(lines) ? lines.filter(isObject) : []) as unknown as MoveOutLine[],
    sentence: isText(sentence) ? sentence : '',
    hash: isText(hash) ? hash : '',
    leftIdr: Number.isSafeInteger(left) ? Number(left) : 0,
    /** What the tenant asked on their own page. */
    questions: Array.isArray(questions) ? questions.filter(isObject) : [],
  }
}
