/*
 * Renders a component to static markup that changes its own state while it draws, so React draws
 * it again at once and the whole story passes in one synchronous call. Effects do not run in such
 * a render.
 */
import { createElement, type ReactNode, useState } from 'react'
import { renderToStaticMarkup } from 'react-dom/server'
import { expect, test } from 'vitest'
import { CoreProvider } from './core'
import type { CoreClient } from './core-connection'
import { useForm } from './form'

/** The name is typed, then another phone's change arrives. */
function Form() {
  const [stored, receive] = useState({ name: 'Budi', state: 'aktif' })
  const { values, set } = useForm(stored, { save: async () => {} })
  // Each pass takes one step: "Budi" is typed over, then the stored record becomes Eko and
  // nonaktif, then neither condition holds and drawing ends.
  if (values.name === 'Budi') set({ name: 'Budi Santoso' })
  else if (stored.state === 'aktif') receive({ name: 'Eko', state: 'nonaktif' })
  return `${values.name}, ${values.state}`
}

test('what was typed stays, and the rest follows what is stored', () => {
  const core = { core: {} } as { core: CoreClient; children: ReactNode }
  const page = createElement(CoreProvider, core, createElement(Form))
  expect(renderToStaticMarkup(page)).toBe('Budi Santoso, nonaktif')
})
