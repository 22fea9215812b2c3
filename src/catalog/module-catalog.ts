import { billing } from './billing'
import invite from './invite.json'
import { kos } from './kos'
import { gate } from './kos-gate'
import setup from './setup.json'

/** The vocabulary that all editions share: presets and the word lists of each business. */
export const moduleCatalog = {
  ...setup,
  billing,
  invite,
  kos: { ...kos, gate },
}

/** A word list as screens offer it. */
export const asOptions = <Code extends string>(list: readonly { code: Code; label: string }[]) =>
  list.map(({ code, label }) => ({ value: code, label }))

/** What people read for a stored code; one that this version doesn't know stands for itself. */
export const labelOf = (
  list: readonly { code: string; label: string }[],
  code: string | null | undefined,
): string => list.find((entry) => entry.code === code)?.label ?? code ?? ''
