/*
 * Keeps the choices for the tenant list in the query string and works out which tenants are shown
 * from them. Values read from the address are checked or given a default, and choosing a default
 * takes its parameter out again. The second hook takes these choices together with the tenants and
 * the search text, and remembers the ids it last listed, so that rows keep their places while
 * `isBusy`.
 */
import { useMemo, useRef } from 'react'
import { useSearchParams } from 'react-router'
import {
  findTenants,
  gatePresenceList,
  type PostTenant,
  type PresenceState,
} from '../presence-list'

const states: readonly PresenceState[] = ['DI_DALAM', 'DI_LUAR']

/** Lies in the address: who comes back from another page finds the same people. */
export function usePostFilter() {
  const [params, setParams] = useSearchParams()
  const set = (name: string, value: string | undefined) =>
    setParams(
      (old) => {
        // A default is deleted, not written: choosing 'ALL' after 'DI_LUAR' leaves no `tampil`
        // behind, and reading it back gives 'ALL' again.
        if (value === undefined) old.delete(name)
        else old.set(name, value)
        return old
      },
      { replace: true, preventScrollReset: true },
    )
  const floor = params.get('lantai')
  return {
    state: states.find((state) => state === params.get('tampil')) ?? 'ALL',
    showState: (state: PresenceState) => set('tampil', state === 'ALL' ? undefined : state),
    floor: floor ?? 'all',
    chooseFloor: (chosen: string) => set('lantai', chosen === 'all' ? undefined : chosen),
    order: params.get('urut') === 'terbaru' ? ('RECENT' as const) : ('ROOM' as const),
    turnOrder: () => set('urut', params.get('urut') ? undefined : 'terbaru'),
  }
}

type PostFilter = ReturnType<typeof usePostFilter>

interface Wanted extends Pick<PostFilter, 'state' | 'floor' | 'order'> {
  tenants: readonly PostTenant[]
  /** Seeks among all, whatever the filter. */
  search: string
  /** One tap follows the other: nobody may move away under the thumb. */
  isBusy: boolean
}

export function useShownTenants({ tenants, state, floor, order, search, isBusy }: Wanted) {
  const held = useRef<{ choice: string; ids: string[] }>(undefined)
  return useMemo(() => {
    // As one string the choice can be compared by value from one run to the next.
    const choice = JSON.stringify([state, floor, order, search])
    // The first run has nothing held and so always makes a list; a changed filter or search does
    // so too, even while busy.
    if (!isBusy || held.current?.choice !== choice) {
      const chosen = { state, order, floor: floor === 'all' ? undefined : Number(floor) }
      const list = search ? findTenants(tenants, search) : gatePresenceList(tenants, chosen)
      held.current = { choice, ids: list.map(({ occupantId }) => occupantId) }
      return list
    }
    // Held ids decide order and membership, the present tenants the contents. With a, b, c held
    // and c, a, d present, a and c are given: b is dropped, and d waits for a new list.
    const byId = new Map(tenants.map((tenant) => [tenant.occupantId, tenant]))
    return held.current.ids.flatMap((id) => byId.get(id) ?? [])
  }, [tenants, state, floor, order, search, isBusy])
}
