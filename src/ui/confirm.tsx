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
}

export interface AskedQuestion extends Question {
  /** An answered question takes a moment to go: a hurried second tap must not hit what lies below. */
  open: boolean
  answer: (yes: boolean) => void
}

const shown = sharedValue<ReactNode>(null)

/** Asks before something that can't be undone: `if (await askConfirmation({…})) remove.run(id)` */
export async function askConfirmation(question: Question) {
  const { ConfirmationDialog } = await import('./ConfirmationDialog')
  return new Promise<boolean>((resolve) => {
    const show = (open: boolean) =>
      shown.set(<ConfirmationDialog {...question} open={open} answer={answer} />)
    const answer = (yes: boolean) => {
      show(false)
      resolve(yes)
    }
    show(true)
  })
}

/** Stands once, at the root. */
export const Confirmations = () => shown.use()
