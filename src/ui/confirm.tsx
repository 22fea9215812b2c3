import type { ReactNode } from 'react'
import { sharedValue } from './shared-value'

export interface Question {
  title: string
  text?: string
  yes: string
  /** null: there is nothing to decide, only to read. */
  no?: string | null
  /** Of the button that says yes. */
  testId?: string
  noTestId?: string
  /** Another way to say yes, where there are two. */
  otherYes?: { label: string; testId: string }
}

export type Answer = 'YES' | 'OTHER_YES' | 'NO'

export interface AskedQuestion extends Question {
  /** An answered question takes a moment to go: a hurried second tap must not hit what lies below. */
  open: boolean
  answer: (answer: Answer) => void
}

const shown = sharedValue<ReactNode>(null)

/** Asks before something that can't be undone: `if (await askConfirmation({…})) remove.run(id)` */
export const askConfirmation = async (question: Question) => (await askWhich(question)) === 'YES'

/** For a question with `otherYes`. */
export async function askWhich(question: Question) {
  const { ConfirmationDialog } = await import('./ConfirmationDialog')
  return new Promise<Answer>((resolve) => {
    const show = (open: boolean) =>
      shown.set(<ConfirmationDialog {...question} open={open} answer={answer} />)
    const answer = (given: Answer) => {
      show(false)
      resolve(given)
    }
    show(true)
  })
}

/** Stands once, at the root. */
export const Confirmations = () => shown.use()
