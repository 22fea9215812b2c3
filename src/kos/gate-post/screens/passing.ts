import { useCallback, useEffect, useRef, useState } from 'react'
import { tapFeedback } from '../../../platform/tap-feedback'
import { useCoreClient } from '../../../ui/core'
import { showErrorSnack } from '../../../ui/snackbar'
import type { Direction } from '../../gate/gate-events'
import type { TenantVehicle } from '../../gate/gate-tenants'
import type { PostTenant } from '../presence-list'

const SHOWN_MS = 5000
// A hurried thumb taps twice.
const DOUBLE_TAP_MS = 400

/** What the post says of the last tap. */
export interface Passing {
  occupantId: string
  text: string
  /** undefined: it was taken back. */
  direction?: Direction
  /** That may go along. */
  vehicle?: TenantVehicle | undefined
}

/** By occupant: where a tap has put them, since the movement that was known by then. */
type Tapped = ReadonlyMap<string, Pick<PostTenant, 'isOut' | 'since'>>

const nobody: Tapped = new Map()

/**
 * Records tenants who pass, one tap each, without waiting for the one before. A second tap on the same
 * person within the next seconds takes the first one back, as nobody leaves and returns so soon.
 */
export function usePassing() {
  const core = useCoreClient()
  const [passing, setPassing] = useState<Passing>()
  const [tapped, setTapped] = useState(nobody)
  /** `eventId` undefined: it is still being stored. */
  const taps = useRef(new Map<string, { at: number; eventId?: string }>())
  const rest = useRef(0)
  useEffect(() => () => window.clearTimeout(rest.current), [])

  const restLater = useCallback(() => {
    window.clearTimeout(rest.current)
    rest.current = window.setTimeout(() => {
      taps.current.clear()
      setPassing(undefined)
      setTapped(nobody)
    }, SHOWN_MS)
  }, [])

  /** Shows somebody on the other side at once; back again when `work` fails. */
  const turn = useCallback(
    async <T>({ occupantId, isOut, since }: PostTenant, work: () => Promise<T>) => {
      const show = (out: boolean) =>
        setTapped((before) => new Map(before).set(occupantId, { isOut: out, since }))
      show(!isOut)
      restLater()
      try {
        return await work()
      } catch (error) {
        show(isOut)
        showErrorSnack(error)
      }
    },
    [restLater],
  )

  const takeBack = useCallback(
    async (tenant: PostTenant) => {
      const { occupantId, name } = tenant
      const eventId = taps.current.get(occupantId)?.eventId
      if (!eventId) return
      taps.current.delete(occupantId)
      const done = await turn(tenant, () => core.gatePost.cancel(eventId))
      if (done) setPassing({ occupantId, text: `${name}: dibatalkan` })
    },
    [core, turn],
  )

  const tap = useCallback(
    async (tenant: PostTenant) => {
      const { occupantId, isOut } = tenant
      const at = performance.now()
      const before = taps.current.get(occupantId)
      const age = before ? at - before.at : SHOWN_MS
      if (age < DOUBLE_TAP_MS) return
      if (age < SHOWN_MS) return takeBack(tenant)
      taps.current.set(occupantId, { at })
      // What the guard saw counts, also when another phone has just recorded the same.
      const passes = { occupantId, direction: isOut ? 'MASUK' : 'KELUAR' }
      const done = await turn(tenant, () => core.gatePost.recordMovement(passes))
      if (!done) return taps.current.delete(occupantId)
      const { eventId, direction, message, suggestedVehicle: vehicle } = done
      taps.current.set(occupantId, { at, eventId })
      setPassing({ occupantId, text: message, direction, vehicle })
      setTimeout(tapFeedback)
    },
    [core, turn, takeBack],
  )

  const addVehicle = async ({ vehicle, ...shown }: Passing) => {
    const stored = taps.current.get(shown.occupantId)
    if (!vehicle || !stored?.eventId) return
    restLater()
    try {
      const eventId = await core.gatePost.setVehicle(stored.eventId, vehicle.vehicleId)
      taps.current.set(shown.occupantId, { ...stored, eventId })
      setPassing({ ...shown, text: `${shown.text} · ${vehicle.plate}` })
    } catch (error) {
      showErrorSnack(error)
    }
  }

  return { tap, takeBack, addVehicle, passing, tapped }
}

/** A tap shows before it is stored and read again. */
export const afterTaps = (tenants: readonly PostTenant[], tapped: Tapped) =>
  tenants.map((tenant) => {
    const tap = tapped.get(tenant.occupantId)
    return tap && tap.since === tenant.since && tap.isOut !== tenant.isOut
      ? { ...tenant, isOut: tap.isOut, presenceText: 'mencatat…' }
      : tenant
  })
