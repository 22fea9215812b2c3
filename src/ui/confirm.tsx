import { lazy, Suspense } from 'react'
import { sharedValue } from './shared-value'

export interface Question {
  title: string
  text?: string
  yes: string
  no?: string
  testId?: string
}

export interface AskedQuestion extends Question {
  answer: (yes: boolean) => void
}

const asked = sharedValue<AskedQuestion | undefined>(undefined)

/** Asks before something that can't be undone: `if (await askConfirmation({…})) remove.run(id)` */
export const askConfirmation = (question: Question) =>
  new Promise<boolean>((resolve) =>
    asked.set({
      ...question,
      answer(yes) {
        asked.set(undefined)
        resolve(yes)
      },
    }),
  )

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
