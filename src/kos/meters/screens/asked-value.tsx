import { type ComponentType, useState } from 'react'

/** undefined: the value is typed again, as also when the dialog is closed. */
type Answered<Answer> = (answer?: Answer) => void

/** `if (!(await question.ask(value))) return`, with `question.dialog` on the page. */
export function useAskedValue<Value extends object, Answer>(
  Dialog: ComponentType<Value & { answer: Answered<Answer> }>,
) {
  const [asked, setAsked] = useState<Value & { answer: Answered<Answer> }>()
  const ask = (value: Value) =>
    new Promise<Answer | undefined>((resolve) => {
      const answer = (given?: Answer) => {
        setAsked(undefined)
        resolve(given)
      }
      setAsked({ ...value, answer })
    })
  return { ask, dialog: asked && <Dialog {...asked} /> }
}
