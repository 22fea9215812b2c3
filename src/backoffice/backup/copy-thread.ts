/*
 * Runs the work of copy-work.ts on a worker started for that one call, or right here where Worker
 * is missing, so callers needn't care which. The queue is separate: callers wrap their work in
 * whenFree, because the draft and the candidate have fixed names.
 */
import { type Remote, wrap } from 'comlink'
import type { Phone } from '../../platform/phone'
import type { CopyWorker } from './copy.worker'
import { checkFile, finishCopy } from './copy-work'

type CopyPhone = Pick<Phone, 'copies' | 'files'>

let last: Promise<unknown> = Promise.resolve()

/** The place for copies belongs to one at a time. */
export function whenFree<T>(work: () => Promise<T>): Promise<T> {
  const run = last.then(work)
  // The failure is swallowed for the queue only: the caller still gets it from run, and the next
  // work starts all the same.
  last = run.catch(() => {})
  return run
}

export const finishInThread = (phone: CopyPhone, path: string) =>
  onThread(
    (worker) => worker.finish(path),
    async () => finishCopy({ databases: await phone.copies(), files: phone.files }, path),
  )

export const checkInThread = (phone: CopyPhone, file: Blob) =>
  onThread(
    (worker) => worker.check(file),
    async () => checkFile({ databases: await phone.copies(), files: phone.files }, file),
  )

/** The thread ends with the answer, and gives back all its memory. */
async function onThread<T>(
  work: (worker: Remote<CopyWorker>) => Promise<T>,
  workHere: () => Promise<T>,
): Promise<T> {
  if (typeof Worker === 'undefined') return workHere()
  const thread = new Worker(new URL('./copy.worker.ts', import.meta.url), { type: 'module' })
  // Without this, a worker that never loaded would leave the caller waiting for ever.
  const failure = new Promise<never>((_, reject) => {
    thread.onerror = ({ message }) => reject(new Error(message || 'The copy thread did not start'))
  })
  try {
    return await Promise.race([work(wrap<CopyWorker>(thread)), failure])
  } finally {
    thread.terminate()
  }
}
