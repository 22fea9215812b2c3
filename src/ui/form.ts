import {
  type ChangeEvent,
  type FormEvent,
  type KeyboardEvent,
  useEffect,
  useRef,
  useState,
} from 'react'
import { AppError } from '../values/app-error'
import { useAction } from './core'
import type { CoreClient } from './core-connection'
import { useDraft } from './draft'

type NamesOf<Values, Kind> = {
  [Name in keyof Values]: Values[Name] extends Kind ? Name : never
}[keyof Values] &
  string

interface Rules<Value> {
  /** What is wrong with the value, if anything. It shows once the form was sent. */
  check?: (value: Value) => string | false | undefined
  help?: string
}

interface FormPlan<Values, Result> {
  /**
   * Under this name what was typed outlives a reload, another app and another page, until it is
   * saved or left on purpose. With the id of the record: `room/${id}`. Without a name it does not.
   */
  draft?: string
  /** It also holds what no draft keeps, such as photos: that is not left without a question. */
  hasMore?: boolean
  /** Asked before saving; "no" leaves the form as it stands. */
  mayStart?: (values: Values) => Promise<boolean>
  save: (core: CoreClient, values: Values) => Promise<Result>
  doneText?: string | ((result: Result, values: Values) => string)
  onSaved?: (result: Result) => void
}

/**
 * The state of a form and its way to the core; `PageForm` or `FormDialog` draws it.
 * ```
 * const form = useForm(bill, {
 *   draft: `bill/${id}`,
 *   save: (core, typed) => core.bills.save(id, typed),
 *   doneText: 'Tagihan disimpan',
 *   onSaved: goBack,
 * })
 * <PageForm form={form} submit="Simpan tagihan" testId="bill-save">
 *   <MoneyField label="Jumlah" {...form.money('amountIdr')} />
 * </PageForm>
 * ```
 * What the core refuses with `new AppError(…).at('amountIdr')` is marked at that field, as is every
 * field of an error's `problems`. A field that nobody touched follows what is stored, so that saving
 * never undoes what another phone changed in the meantime.
 */
export function useForm<Values extends object, Result>(
  stored: Values,
  {
    draft: draftName,
    hasMore = false,
    mayStart,
    save,
    doneText,
    onSaved,
  }: FormPlan<Values, Result>,
) {
  const [touched, setTouched] = useState<Partial<Values>>({})
  const [wasSent, setWasSent] = useState(false)
  /** What the core said, by field. */
  const [refused, setRefused] = useState<Readonly<Record<string, string>>>({})
  const [isRestored, setRestored] = useState(false)
  const values: Values = { ...stored, ...touched }
  const typed = differences(stored, touched)
  const isTyped = Object.keys(typed).length > 0
  const problems = new Set<string>()
  const secrets = new Set<string>()
  // Known before the next drawing: whoever is led away after saving is not asked about it.
  const isDone = useRef(false)

  const draft = useDraft(draftName, (found) => {
    const known = Object.entries(found).filter(([name]) => Object.hasOwn(stored, name))
    const kept = differences(stored, Object.fromEntries(known) as Partial<Values>)
    setRestored(Object.keys(kept).length > 0)
    setTouched((old) => ({ ...kept, ...old }))
  })
  const keepDraft = () =>
    draft.keep(Object.fromEntries(Object.entries(typed).filter(([name]) => !secrets.has(name))))
  // biome-ignore lint/correctness/useExhaustiveDependencies: only typing changes what is kept
  useEffect(() => {
    if (!isDone.current) keepDraft()
  }, [touched])

  const finish = () => {
    isDone.current = true
    draft.drop()
  }

  const action = useAction(
    (core) => async (form: HTMLFormElement) => {
      if (mayStart && !(await mayStart(values))) return
      // An app that ends right after saving must not offer the same payment again.
      draft.drop()
      try {
        return { result: await save(core, values) }
      } catch (error) {
        const found = error instanceof AppError ? refusedFields(error) : {}
        const [first] = Object.keys(found)
        if (first !== undefined) {
          setRefused(found)
          focusField(form, first)
        }
        throw error
      }
    },
    (done) => {
      if (!done || !doneText) return ''
      return typeof doneText === 'function' ? doneText(done.result, values) : doneText
    },
  )

  const set = (changes: Partial<Values>) => {
    isDone.current = false
    setTouched((old) => ({ ...old, ...changes }))
    // What was refused is marked until it is changed.
    setRefused((old) =>
      Object.fromEntries(
        Object.entries(old).filter(([name]) => name in values && !(name in changes)),
      ),
    )
  }

  const checked = (name: string, problem: string | false | undefined, help?: string) => {
    if (problem) problems.add(name)
    const shown = (wasSent && problem) || refused[name]
    return { name, error: Boolean(shown), helperText: shown || help }
  }

  const text = (name: NamesOf<Values, string>, { check, help }: Rules<string> = {}) => {
    const value = values[name] as string
    return {
      ...checked(name, check?.(value), help),
      value,
      onChange: ({ target }: ChangeEvent<HTMLInputElement | HTMLTextAreaElement>) =>
        set({ [name]: target.value } as Partial<Values>),
    }
  }

  const send = async (event: FormEvent<HTMLFormElement>) => {
    event.preventDefault()
    const form = event.currentTarget
    // A dialog's form stands in the page's, as far as React is concerned.
    if (event.target !== form || action.busy) return
    setWasSent(true)
    const [first] = problems
    if (first !== undefined) return focusField(form, first)
    const done = (await action.run(form))?.value
    if (!done) return keepDraft()
    finish()
    onSaved?.(done.result)
  }

  return {
    values,
    set,
    text,
    /** For a text that is never kept: a PIN, the number of an identity card. */
    secret(name: NamesOf<Values, string>, rules?: Rules<string>) {
      secrets.add(name)
      return { ...text(name, rules), 'data-secret': true as const }
    },
    /** For a `MoneyField`. */
    money(name: NamesOf<Values, number>, { check, help }: Rules<number> = {}) {
      const value = values[name] as number
      return {
        ...checked(name, check?.(value), help),
        value,
        onChange: (amount: number) => set({ [name]: amount } as Partial<Values>),
      }
    },
    /** For a field of another kind: its name, what is wrong with it, and its help. */
    checked,
    busy: action.busy,
    /** Of the `<form>`. */
    props: { noValidate: true, onSubmit: send, onKeyDown: moveOnEnter },
    isRestored: isRestored && isTyped,
    hasUnsaved: () => (isTyped || hasMore) && !isDone.current && !action.busy,
    /** Before leaving: what was typed has served, or is not wanted. */
    finish,
    /** What was refused counts no longer. */
    unmark: () => setRefused({}),
    /** Back to what is stored. */
    reset() {
      draft.drop()
      setTouched({})
    },
  }
}

export type Form = Pick<
  ReturnType<typeof useForm>,
  'busy' | 'props' | 'isRestored' | 'hasUnsaved' | 'finish' | 'reset'
>

const differences = <Values extends object>(stored: Values, touched: Partial<Values>) =>
  Object.fromEntries(
    Object.entries(touched).filter(
      ([name, value]) => JSON.stringify(value) !== JSON.stringify(stored[name as keyof Values]),
    ),
  ) as Partial<Values>

const refusedFields = ({ field, message, problems }: AppError): Readonly<Record<string, string>> =>
  problems ?? (field ? { [field]: message } : {})

const focusField = (form: HTMLFormElement, name: string) =>
  (form.elements.namedItem(name) as HTMLElement | null)?.focus()

/** Only the button saves: Enter goes on to the next field, and puts the keyboard away after the last. */
function moveOnEnter(event: KeyboardEvent<HTMLFormElement>) {
  const { target, currentTarget: form } = event
  if (event.key !== 'Enter' || !(target instanceof HTMLInputElement) || target.form !== form) return
  event.preventDefault()
  const fields = [...form.elements].filter(
    (element): element is HTMLElement =>
      element.matches('input:not([type=radio], [type=checkbox]), textarea, select') &&
      element.matches(':enabled:not([aria-hidden=true], [tabindex="-1"])'),
  )
  const next = fields[fields.indexOf(target) + 1]
  if (next) next.focus()
  else target.blur()
}

export const required = (text: string) => !text.trim() && 'Wajib diisi'
