import type { PushData } from '../../platform/push'
import type { StoreService } from '../../store/store-service'
import { isText } from '../../values/json'
import { mayDoGuardTasks } from '../guardians/guard-tasks'
import { canWorkGuardians } from '../guardians/guardian-records'
import { mayCheckProofs } from '../link/link-counters'

/** A message about one thing opens it, as long as it is there; the others open a list. */
interface About {
  table: 'kos_tickets' | 'kos_announcements' | 'kos_packages'
  /** Under which the message names it. */
  key: string
  path: string
}

interface Target {
  list: string
  about?: About
  /** Staff share phones, and a message comes for all who use this one. */
  isFor: (store: StoreService) => boolean
}

const isOperator = (store: StoreService) => store.hasPermission('services.operate')

const ticket: Target = {
  list: '/gangguan',
  about: { table: 'kos_tickets', key: 'ticket_id', path: '/gangguan' },
  isFor: isOperator,
}
const request: Target = { list: '/permintaan', isFor: isOperator }

const targets = new Map<unknown, Target>(
  Object.entries({
    kos_ticket: ticket,
    kos_ticket_assigned: ticket,
    kos_gas: ticket,
    kos_ticket_due: { list: '/gangguan?pilih=LATE', isFor: isOperator },
    kos_emergency: {
      list: '/pengumuman',
      about: { table: 'kos_announcements', key: 'announcement_id', path: '/pengumuman' },
      isFor: isOperator,
    },
    kos_proof: { list: '/bukti-transfer', isFor: mayCheckProofs },
    kos_answer: request,
    kos_request: request,
    kos_account: {
      list: '/pengaturan/tagihan',
      isFor: (store: StoreService) => store.hasPermission('settings.manage'),
    },
    kos_package: {
      list: '/paket',
      about: { table: 'kos_packages', key: 'package_id', path: '/paket' },
      isFor: isOperator,
    },
    kos_facility: { list: '/fasilitas', isFor: isOperator },
    kos_guest: { list: '/tamu-tautan', isFor: isOperator },
    kos_guard_task: { list: '/pos-jaga/tugas', isFor: mayDoGuardTasks },
  } satisfies Record<string, Target>),
)

const GUARDIANS = 'kos_wali'
const REPORT_NUMBER = /^TK-\d{8}-\d{4,6}$/

/** The makers have answered a report. */
export const isSupportReply = ({ type, number }: PushData) =>
  type === 'support_reply' && isText(number) && REPORT_NUMBER.test(number)

/** Whether a message is about the house, so that there is something new to fetch. */
export const isHouseMessage = ({ type, occupant_id }: PushData) =>
  targets.has(type) || (type === GUARDIANS && isText(occupant_id))

/** null: this version doesn't know of it, or it is not for this person. */
export function messagePage(store: StoreService, data: PushData): string | null {
  // Whose report it is, its page decides, and fetches the reply.
  if (isSupportReply(data)) return `/bantuan/laporan/${data.number}?baru=1`
  const { type, occupant_id } = data
  if (type === GUARDIANS) {
    const isOpen = isText(occupant_id) && canWorkGuardians(store)
    return isOpen ? `/wali/${encodeURIComponent(occupant_id)}` : null
  }
  const target = targets.get(type)
  if (!target?.isFor(store)) return null
  const id = target.about && data[target.about.key]
  return target.about && isText(id) && isHere(store, target.about, id)
    ? `${target.about.path}/${encodeURIComponent(id)}`
    : target.list
}

/** The phone has often not heard yet of what a message is about. */
export function isStillToCome(store: StoreService, data: PushData) {
  const about = targets.get(data.type)?.about
  const id = about && data[about.key]
  return about !== undefined && isText(id) && !isHere(store, about, id)
}

const isHere = ({ db }: StoreService, { table }: About, id: string) =>
  db.selectOne(`SELECT 1 FROM ${table} WHERE id = ? AND deleted_at IS NULL`, [id]) !== undefined
