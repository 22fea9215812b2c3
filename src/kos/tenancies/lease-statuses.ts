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

/** For queries: `status IN ${RUNNING}`. Somebody lives there, or has signed. */
export const RUNNING = codesThatMean(stages, 'RUNNING')
/** Also who has only booked. */
export const OPEN = codesThatMean(stages, 'BOOKED', 'RUNNING')
export const ENDED = codesThatMean(stages, 'ENDED')
