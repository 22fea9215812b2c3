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
    const answer = (signature?: Signature) => {
      shown.set(null)
      resolve(signature)
    }
    shown.set(<SignaturePage {...request} onAnswer={answer} />)
  })
}

/** Stands once, at the root. */
export const SignatureRequests = () => shown.use()
