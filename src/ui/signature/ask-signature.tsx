import type { ReactNode } from 'react'
import { sharedValue } from '../shared-value'

export interface SignatureRequest {
  title: string
  /** What the signer agrees to. */
  statement: string
  /** Who is expected to sign; the signer can correct it. */
  name: string
}

export interface Signature {
  name: string
  png: Uint8Array
}

const shown = sharedValue<ReactNode>(null)

/** `const signed = await askSignature({…})`; nothing when the signer leaves without agreeing. */
export async function askSignature(request: SignatureRequest): Promise<Signature | undefined> {
  const { SignaturePage } = await import('./SignaturePage')
  return new Promise((resolve) => {
    const key = crypto.randomUUID() // the next signer starts on an empty page
    const show = (open: boolean) =>
      shown.set(<SignaturePage key={key} {...request} open={open} onAnswer={answer} />)
    const answer = (signature?: Signature) => {
      show(false)
      resolve(signature)
    }
    show(true)
  })
}

/** Stands once, at the root. */
export const SignatureRequests = () => shown.use()
