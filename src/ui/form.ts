import { type ChangeEvent, type FormEvent, useState } from 'react'

type TextNames<Values> = {
  [Name in keyof Values]: Values[Name] extends string ? Name : never
}[keyof Values]

interface TextRules {
  /** What is wrong with the text, if anything. It shows once the form was sent. */
  check?: (text: string) => string | false | undefined
  help?: string
}

/**
 * The state of a form: `<TextField label="Nama" {...form.text('name', { check: required })} />`
 * A field that nobody touched follows what is stored, so that saving never undoes what another
 * phone changed in the meantime.
 */
export function useForm<Values extends object>(stored: Values) {
  const [touched, setTouched] = useState<Partial<Values>>({})
  const values: Values = { ...stored, ...touched }
  const [wasSent, setWasSent] = useState(false)
  const problems = new Set<string>()
  const checked = (name: string, problem: string | false | undefined, help?: string) => {
    if (problem) problems.add(name)
    const shown = wasSent && problem
    return { name, error: Boolean(shown), helperText: shown || help }
  }
  const set = (changes: Partial<Values>) => setTouched((old) => ({ ...old, ...changes }))

  return {
    values,
    set,
    text(name: TextNames<Values> & string, { check, help }: TextRules = {}) {
      const value = values[name] as string
      return {
        ...checked(name, check?.(value), help),
        value,
        onChange: ({ target }: ChangeEvent<HTMLInputElement | HTMLTextAreaElement>) =>
          set({ [name]: target.value } as Partial<Values>),
      }
    },
    /** For a field of another kind: its name, what is wrong with it, and its help. */
    checked,
    /** For the `onSubmit` of the form: acts only when every field passes its check. */
    submit: (act: (values: Values) => void) => (event: FormEvent<HTMLFormElement>) => {
      event.preventDefault()
      setWasSent(true)
      const [first] = problems
      if (first === undefined) act(values)
      else (event.currentTarget.elements.namedItem(first) as HTMLElement | null)?.focus()
    },
  }
}

export const required = (text: string) => !text.trim() && 'Wajib diisi'
