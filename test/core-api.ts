/*
 * Loads all topics in parallel and builds one object of areas, each holding its calls by name,
 * with app already filled in as the first argument.
 */
import { type CoreApi, topics } from '../src/app/api'
import type { AppContext } from '../src/store/app-context'
import type { CallList } from '../src/store/calls'

/** What screens call, without the worker between. */
export async function coreApi(app: AppContext) {
  const areas = await Promise.all(
    Object.entries(topics).map(async ([area, load]) => [area, callsOf(app, await load())] as const),
  )
  return Object.fromEntries(areas) as unknown as CoreApi
}

const callsOf = (app: AppContext, list: CallList) =>
  Object.fromEntries(
    Object.entries(list).map(([name, call]) => [name, (...args: never[]) => call(app, ...args)]),
  )
