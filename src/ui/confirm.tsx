import { lazy, Suspense } from 'react'
import { sharedValue } from './shared-value'

export interface Question {
  title: string
  text?: string
  yes: string
  no?: string
  /** Of the button that says yes. */
  testId?: string
  noTestId?: string
}

export interface AskedQuestion extends Question {
  /** An answered question takes a moment to go: a hurried second tap must not hit what lies below. */
  open: boolean
  answer: (yes: boolean) => void
}

const asked = sharedValue<AskedQuestion | undefined>(undefined)

/** Asks before something that can't be undone: `if (await askConfirmation({…})) remove.run(id)` */
export const askConfirmation = (question: Question) =>
  new Promise<boolean>((resolve) => {
    const show = (open: boolean) =>
      asked.set({
        ...question,
        open,
        answer(yes) {
          show(false)
          resolve(yes)
        },
      })
    show(true)
  })

const ConfirmationDialog = lazy(() => import('./ConfirmationDialog'))

/** Stands once, at the root. */
export function Confirmations() {
  const question = asked.use()
  if (!question) return null
  return (
    <Suspense>
      <ConfirmationDialog {...question} />
    </Suspense>
  )
}
