/*
 * Works out the two warnings of the guard post: a phone clock that is off, and tenants still
 * outside around closing time. The closing warning is first made as plain data, or undefined when
 * there is nothing to warn of. Its text and its names are then both written from that one object,
 * so they speak of the same people.
 */
import { appClock } from '../../db/clock'
import type { LocalDb } from '../../db/local-db'
import { businessZone } from '../../store/business-zone'
import { MINUTE } from '../../store/periodic-work'
import { gateClosingTime, isAfterGateTime } from '../gate/gate-closing'
import type { GateTenant } from '../gate/gate-tenants'
import type { GatePresenceSummary } from '../gate/presence-summary'
import { gateConfig, kosGateTextFilled } from '../settings/gate-config'
import { gateClockSkew, isClockWrong } from './gate-clock'

const { gateWarnMinutes } = gateConfig.limits

export function gateClockWarningText(db: LocalDb): string | undefined {
  // The skew can be negative, so the text takes its size without the sign: -6 reads as 6 minutes.
  const skew = gateClockSkew(db)
  return isClockWrong(skew) ? kosGateTextFilled('clockWrong', { n: Math.abs(skew) }) : undefined
}

export interface GateCloseWarning {
  closed: boolean
  /** "22:00" */
  gateTime: string
  /** Still out, but not away home. */
  people: GateTenant[]
}

/** From a quarter of an hour before the gate closes until it opens again. */
export function gateCloseWarning(
  db: LocalDb,
  locationId: string,
  { tenants, people }: Pick<GatePresenceSummary, 'tenants' | 'people'>,
): GateCloseWarning | undefined {
  const gateTime = gateClosingTime(db, locationId)
  if (!gateTime) return undefined
  const now = appClock()
  const isClosedAt = (moment: Date) => isAfterGateTime(moment, gateTime, businessZone(db))
  const closed = isClosedAt(now)
  // Asks the same question for gateWarnMinutes later. With a gate at 22:00 and 15 minutes, 21:45
  // warns and 21:44 does not. Because whole moments are compared, a gate at 00:30 can warn from
  // 00:15 on.
  if (!closed && !isClosedAt(new Date(now.getTime() + gateWarnMinutes * MINUTE))) return undefined
  // Who was never recorded has no entry in `people` and so does not count as outside.
  const outside = tenants.filter(({ occupantId }) => people.get(occupantId)?.status === 'DI_LUAR')
  return outside.length > 0 ? { closed, gateTime, people: outside } : undefined
}

export const gateCloseWarningText = ({ closed, gateTime, people }: GateCloseWarning) =>
  kosGateTextFilled(closed ? 'gateClosed' : 'gateSoon', {
    n: people.length,
    jam: gateTime.replace(':', '.'),
  })

/**
 * Limits the names, not the number in the text: with 8 people outside, 6 are named, "..." follows,
 * and the text still says 8.
 */
const MOST_NAMES = 6

/** "Sari 101, Budi 102, …" */
export const gateCloseWarningNames = ({ people }: GateCloseWarning) =>
  [
    ...people.slice(0, MOST_NAMES).map(({ displayName, unitCode }) => `${displayName} ${unitCode}`),
    ...(people.length > MOST_NAMES ? ['...'] : []),
  ].join(', ')
