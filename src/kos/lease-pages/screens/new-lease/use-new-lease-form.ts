import { keepPreviousData, useQuery } from '@tanstack/react-query'
import { useNavigate } from 'react-router'
import { useCashReceiptGuard } from '../../../../pos/cash/screens/cash-receipt-guard'
import { coreQuery, useCoreClient } from '../../../../ui/core'
import { useForm } from '../../../../ui/form'
import type { CreatedLease } from '../../../leases/new-lease'
import type { NewLeaseForm, NewLeaseOrigin, NewLeaseRoom } from '../../../leases/new-lease-form'
import { billingChoice, isOldDeposit, leaseInput, type TypedLease, usualLease } from './typed-lease'

/** The form, the room that was chosen in it, and what the house rules say to it. */
export function useNewLeaseForm(origin: NewLeaseOrigin, start: NewLeaseForm) {
  const navigate = useNavigate()
  const mayTakeCash = useCashReceiptGuard()
  const form = useForm<TypedLease, CreatedLease>(
    { ...usualLease, ...start.values },
    {
      draft: `lease/${origin.bookingId ?? origin.prospectId ?? origin.unitId ?? 'new'}`,
      mayStart: async (typed) => {
        const { depositPaidIdr, method } = leaseInput(typed, room as NewLeaseRoom, origin)
        return depositPaidIdr === 0 || method !== 'CASH' || mayTakeCash()
      },
      save: (core, typed) => core.leases.create(leaseInput(typed, room as NewLeaseRoom, origin)),
      doneText: ({ quotaNotes }) => quotaNotes.join(' '),
      onSaved: ({ leaseId }) => navigate(`/kontrak/${leaseId}?baru=1`, { replace: true }),
    },
  )
  const { values, set } = form
  const room = useRoom(values.unitId, start.room)
  const { data: check } = useRuleCheck(values, room, origin)

  return {
    ...form,
    room,
    /** undefined: somebody new, billed from the first day. */
    billing: room && billingChoice(values, room),
    isOldDeposit: room !== undefined && isOldDeposit(values, room),
    warnings: check?.warnings ?? [],
    quotaNotes: check?.quotaNotes ?? [],
    /** Another room has its own prices. */
    chooseRoom: (unitId: string) =>
      set({ unitId, monthlyIdr: null, periodPriceIdr: null, depositIdr: null }),
    /** An amount that follows the room until somebody types another one. */
    agreed: (
      name: 'monthlyIdr' | 'periodPriceIdr' | 'depositIdr',
      ofRoom: number | undefined,
      help?: string,
    ) => ({
      ...form.checked(name, undefined, help),
      value: values[name] ?? ofRoom ?? 0,
      onChange: (amount: number) => set({ [name]: amount }),
    }),
  }
}

export type LeaseForm = ReturnType<typeof useNewLeaseForm>

function useRoom(unitId: string | null, first: NewLeaseRoom | undefined) {
  const { newRoom } = useCoreClient().leases
  const { data } = useQuery({
    ...coreQuery(newRoom, unitId ?? ''),
    enabled: unitId !== null,
    gcTime: 0,
    // Prices change in one step from those of one room to the next.
    placeholderData: (before: NewLeaseRoom | undefined) => before ?? first,
  })
  return data
}

/** Only what the rules look at, so that no other letter asks them again. */
function useRuleCheck(
  { unitId, customerId, occupants, isCouple, pets, fees }: TypedLease,
  room: NewLeaseRoom | undefined,
  origin: NewLeaseOrigin,
) {
  const { checkHouseRules } = useCoreClient().leases
  const ruled = { unitId, customerId, occupants, isCouple, pets, fees }
  const typed = { ...usualLease, ...ruled, name: '', phone: '', startOn: '' }
  return useQuery({
    queryKey: [checkHouseRules.callName, room?.id, ruled],
    queryFn: () => checkHouseRules(leaseInput(typed, room as NewLeaseRoom, origin)),
    enabled: room !== undefined,
    placeholderData: keepPreviousData,
  })
}
