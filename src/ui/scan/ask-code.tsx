import type { ReactNode } from 'react'
import type { CodeFormat } from '../../platform/code-reader'
import { sharedValue } from '../shared-value'

export interface CodeRequest {
  title: string
  formats: CodeFormat[]
}

const shown = sharedValue<ReactNode>(null)

/** `const code = await askCode({…})`: by camera, hand scanner or typed; nothing when the user leaves. */
export async function askCode(request: CodeRequest): Promise<string | undefined> {
  const { CodePage } = await import('./CodePage')
  return new Promise((resolve) => {
    const key = crypto.randomUUID() // each time the camera starts anew
    const show = (open: boolean) =>
      shown.set(<CodePage key={key} {...request} open={open} onAnswer={answer} />)
    const answer = (code?: string) => {
      show(false)
      resolve(code)
    }
    show(true)
  })
}

/** Stands once, at the root. */
export const CodeRequests = () => shown.use()
