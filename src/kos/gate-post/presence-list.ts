/** A tenant at the guard post, as `guardPostView` tells of them. Their order is that of the rooms. */
export interface PostTenant {
  occupantId: string
  name: string
  unitCode: string
  floor: number
  /** Also who is away home. Who was never recorded is in. */
  isOut: boolean
  /** null: never recorded. */
  since: string | null
  /** "keluar 21.15" */
  presenceText: string
}

export type PresenceState = 'DI_DALAM' | 'DI_LUAR' | 'ALL'

export interface PresenceFilter {
  order?: 'ROOM' | 'RECENT'
  state?: PresenceState
  /** undefined: all floors. */
  floor?: number | undefined
}

/** Whom the guard post shows, in their order. */
export function gatePresenceList(
  tenants: readonly PostTenant[],
  { order = 'ROOM', state = 'ALL', floor }: PresenceFilter = {},
): PostTenant[] {
  const shown = tenants.filter(
    (tenant) =>
      (floor === undefined || tenant.floor === floor) &&
      (state === 'ALL' || tenant.isOut === (state === 'DI_LUAR')),
  )
  if (order === 'ROOM') return shown
  const time = ({ since }: PostTenant) => since ?? ''
  return shown.sort((a, b) => (time(a) < time(b) ? 1 : time(a) > time(b) ? -1 : 0))
}

/** By the beginning of the name or of the room: "12" finds 120 and A-12. */
export function findTenants(tenants: readonly PostTenant[], typed: string): PostTenant[] {
  const wanted = typed.trim().toLowerCase()
  return tenants.filter(({ name, unitCode }) =>
    [name, ...name.split(' '), unitCode, ...unitCode.split(/\D+/)].some((part) =>
      part.toLowerCase().startsWith(wanted),
    ),
  )
}
