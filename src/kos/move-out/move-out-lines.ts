import { sha256Hex } from '../../values/hash'
import { isObject, isText, readJsonObject } from '../../values/json'
import { readMoveOutChoices } from './move-out-choices'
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

/** Tells what was saved from what was saved before, also where both come to the same; empty without one. */
export function savedMark(moveOut: Pick<MoveOut, 'lines_json'> | undefined) {
  const { hash, choices } = readMoveOutLines(moveOut)
  return hash && sha256Hex(JSON.stringify([hash, readMoveOutChoices(choices)]))
}
