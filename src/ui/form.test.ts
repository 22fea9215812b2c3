import { createElement, useState } from 'react'
import { renderToStaticMarkup } from 'react-dom/server'
import { expect, test } from 'vitest'
import { useForm } from './form'

/** The name is typed, then another phone's change arrives. */
function Form() {
  const [stored, receive] = useState({ name: 'Budi', state: 'aktif' })
  const { values, set } = useForm(stored)
  if (values.name === 'Budi') set({ name: 'Budi Santoso' })
  else if (stored.state === 'aktif') receive({ name: 'Eko', state: 'nonaktif' })
  return `${values.name}, ${values.state}`
}

test('what was typed stays, and the rest follows what is stored', () =>
  expect(renderToStaticMarkup(createElement(Form))).toBe('Budi Santoso, nonaktif'))
