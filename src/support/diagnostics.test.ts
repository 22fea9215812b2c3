/*
 * Checks what the filter for problem reports lets through, and how the facts are laid out for
 * reading.
 */
import { expect, test } from 'vitest'
import { diagnosticsText, sanitizeDiagnostics } from './diagnostics'

// Length counts whole characters: a house emoji takes two UTF-16 units, yet 80 of them stay. 'com
// dravio' fails its pattern because of the space. When neither sync value is usable, `sync` itself
// goes too.
test.each([
  [{ model: ` ${'ö'.repeat(81)} ` }, { model: 'ö'.repeat(80) }],
  [{ model: '🏠'.repeat(81) }, { model: '🏠'.repeat(80) }],
  [{ app: 'com dravio', appVersion: '0.3.0', tenant: 'Sari' }, { appVersion: '0.3.0' }],
  [{ dbSizeBytes: -1, sync: { outboxCount: 1.5, lastError: ' ' } }, {}],
  [{ sync: { enabled: false, token: 'x' } }, { sync: { enabled: false } }],
  [{ errors: [{ message: 'without hash' }, 'x'] }, {}],
  [{ errors: 'x', lastScreen: 'help' }, { lastScreen: 'help' }],
])('of %j only %j may be told', (facts, kept) => expect(sanitizeDiagnostics(facts)).toEqual(kept))

test('at most ten errors are told, without their stacks', () => {
  // The stack is given on purpose: it isn't a listed field of an error.
  const error = { hash: 'a1', source: 'app', message: 'm', stack: 'at x', count: 1, at: 't' }
  const { errors } = sanitizeDiagnostics({ errors: Array(12).fill(error) })
  expect(errors).toHaveLength(10)
  expect(errors).not.toContainEqual(expect.objectContaining({ stack: 'at x' }))
})

test('the facts are shown line by line', () =>
  expect(diagnosticsText({ app: 'kos', sync: { enabled: true } })).toBe(
    'app: kos\nsync: {\n  "enabled": true\n}',
  ))
