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

const statusesOf = (...wanted: string[]) => {
  const codes = Object.entries(stages).filter(([, stage]) => wanted.includes(stage))
  return `(${codes.map(([code]) => `'${code}'`).join(', ')})`
}

/** For queries: `status IN ${RUNNING}`. Somebody lives there, or has signed. */
export const RUNNING = statusesOf('RUNNING')
/** Also who has only booked. */
export const OPEN = statusesOf('BOOKED', 'RUNNING')
export const ENDED = statusesOf('ENDED')
