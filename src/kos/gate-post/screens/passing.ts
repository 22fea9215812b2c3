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
  name: string
  text: string
  /** undefined: it was taken back. */
  direction?: Direction
  /** That may go along. */
  vehicle?: TenantVehicle | undefined
}

type Whereabouts = ReadonlyMap<string, boolean>

const nobody: Whereabouts = new Map()

/**
 * Records tenants who pass, one tap each, without waiting for the one before. A second tap on the same
 * person within the next seconds takes the first one back, as nobody leaves and returns so soon.
 */
export function usePassing() {
  const core = useCoreClient()
  const [passing, setPassing] = useState<Passing>()
  const [outside, setOutside] = useState(nobody)
  /** `eventId` undefined: it is still being stored. */
  const taps = useRef(new Map<string, { at: number; eventId?: string }>())
  const rest = useRef(0)
  useEffect(() => () => window.clearTimeout(rest.current), [])

  const restLater = useCallback(() => {
    window.clearTimeout(rest.current)
    rest.current = window.setTimeout(() => {
      taps.current.clear()
      setPassing(undefined)
      setOutside(nobody)
    }, SHOWN_MS)
  }, [])

  /** Shows somebody there at once, and gives back where they were when `work` fails. */
  const move = useCallback(
    async <T>(occupantId: string, isOut: boolean, work: () => Promise<T>) => {
      const show = (out: boolean) => setOutside((before) => new Map(before).set(occupantId, out))
      show(isOut)
      restLater()
      try {
        return await work()
      } catch (error) {
        show(!isOut)
        showErrorSnack(error)
      }
    },
    [restLater],
  )

  const takeBack = useCallback(
    async ({ occupantId, name, isOut }: Pick<PostTenant, 'occupantId' | 'name' | 'isOut'>) => {
      const eventId = taps.current.get(occupantId)?.eventId
      if (!eventId) return
      taps.current.delete(occupantId)
      const done = await move(occupantId, !isOut, () => core.gatePost.cancel(eventId))
      if (done) setPassing({ occupantId, name, text: `${name}: dibatalkan` })
    },
    [core, move],
  )

  const tap = useCallback(
    async (tenant: PostTenant) => {
      const { occupantId, name, isOut } = tenant
      const at = performance.now()
      const before = taps.current.get(occupantId)
      if (before && at - before.at < DOUBLE_TAP_MS) return
      if (before) return takeBack(tenant)
      taps.current.set(occupantId, { at })
      const done = await move(occupantId, !isOut, () =>
        core.gatePost.recordMovement({ occupantId }),
      )
      if (!done) return taps.current.delete(occupantId)
      const { eventId, direction, message, suggestedVehicle: vehicle } = done
      taps.current.set(occupantId, { at, eventId })
      setPassing({ occupantId, name, text: message, direction, vehicle })
      setTimeout(tapFeedback)
    },
    [core, move, takeBack],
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

  return { tap, takeBack, addVehicle, passing, outside }
}

/** The taps of the last moments come before what was read, which follows shortly. */
export const afterTaps = (tenants: readonly PostTenant[], outside: Whereabouts) =>
  tenants.map((tenant) => {
    const isOut = outside.get(tenant.occupantId) ?? tenant.isOut
    return isOut === tenant.isOut ? tenant : { ...tenant, isOut, presenceText: 'mencatat…' }
  })
