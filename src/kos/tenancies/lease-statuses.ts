import { codesThatMean } from '../../db/code-list'
import type { CodeIn } from '../../db/schema/tables'

type LeaseStatus = CodeIn<'kos_leases', 'status'>

/** How far a lease has come. */
const stages: Record<LeaseStatus, 'BOOKED' | 'RUNNING' | 'ENDED'> = {
  DIPESAN: 'BOOKED',
  AKTIF: 'RUNNING',
  AKAN_KELUAR: 'RUNNING',
  SELESAI: 'ENDED',
  BATAL: 'ENDED',
}

/** Somebody lives there, or has signed. A newer app may have sent a status that this one doesn't know. */
export const isRunning = (status: string | null | undefined) =>
  stages[status as LeaseStatus] === 'RUNNING'

/** For queries: `status IN ${RUNNING}`. */
export const RUNNING = codesThatMean(stages, 'RUNNING')
/** Also who has only booked. */
export const OPEN = codesThatMean(stages, 'BOOKED', 'RUNNING')
export const ENDED = codesThatMean(stages, 'ENDED')
