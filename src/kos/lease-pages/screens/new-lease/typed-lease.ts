import type { Day } from '../../../../values/days'
import { billingStarts, chosenStart } from '../../../leases/billing-start'
import type { NewLeaseInput } from '../../../leases/new-lease'
import type { FeeChoice, NewLeaseOrigin, NewLeaseRoom } from '../../../leases/new-lease-form'
import { mayHavePaidBefore } from '../../../rooms/house-since'
import type { UtilityRule } from '../../../settings/utility-rules'

/** Somebody who was picked. */
export interface Person {
  id: string
  name: string
}

/** A monthly fee that was ticked. */
export interface TypedFee {
  /** As typed. */
  count: string
  /** Of each vehicle, where it is paid for vehicles. */
  plates: string[]
}

/** The form as it stands; null: as the room has it. */
export interface TypedLease {
  unitId: string | null
  /** Who holds the contract, when they were picked. */
  customerId: string | null
  name: string
  phone: string
  occupants: Person[]
  isCouple: boolean
  pets: string[]
  warningReason: string
  periodMonths: number
  monthlyIdr: number | null
  periodPriceIdr: number | null
  startOn: Day
  /** Of somebody who already lives there. */
  billingStart: string | null
  depositIdr: number | null
  depositPaidIdr: number
  method: string
  dueRule: string | null
  electricity: UtilityRule | null
  water: UtilityRule | null
  /** By their codes. */
  fees: Record<string, TypedFee | undefined>
}

/** Nearly everybody: alone, month by month, with nothing beside the rent. */
export const usualLease = {
  occupants: [],
  isCouple: false,
  pets: [],
  warningReason: '',
  periodMonths: 0,
  monthlyIdr: null,
  periodPriceIdr: null,
  billingStart: null,
  depositIdr: null,
  depositPaidIdr: 0,
  method: 'CASH',
  dueRule: null,
  electricity: null,
  water: null,
  fees: {},
} satisfies Partial<TypedLease>

export const isPaidAhead = ({ periodMonths }: Pick<TypedLease, 'periodMonths'>) => periodMonths > 1

const dueRuleOf = (typed: TypedLease, room: NewLeaseRoom) =>
  isPaidAhead(typed) ? 'FOLLOW_START' : (typed.dueRule ?? room.dueRule)

/** From when on somebody may be billed who already lives there, and what is chosen. */
export function billingChoice(typed: TypedLease, room: NewLeaseRoom) {
  const { fixedDay, houseSince, today } = room
  const dueRule = dueRuleOf(typed, room)
  const options = billingStarts({ ...typed, dueRule, fixedDay, houseSince }, today)
  const chosen = chosenStart(options, typed.billingStart)
  return chosen && { options, ...chosen }
}

/** Whether they left it before the app knew of them. */
export const isOldDeposit = ({ startOn }: TypedLease, { houseSince, today }: NewLeaseRoom) =>
  mayHavePaidBefore(startOn, today, houseSince)

/** What the core is asked to make of it. */
export function leaseInput(
  typed: TypedLease,
  room: NewLeaseRoom,
  { bookingId, prospectId }: NewLeaseOrigin,
): NewLeaseInput {
  const { periodMonths } = typed
  // A fee of another building may have been ticked before the room was changed.
  const ticked = room.fees.flatMap((fee) => {
    const typedFee = typed.fees[fee.code]
    return typedFee ? [{ fee, ...typedFee }] : []
  })
  const billing = billingChoice(typed, room)
  return {
    unitId: room.id,
    customerId: typed.customerId,
    name: typed.name,
    phone: typed.phone,
    occupantIds: typed.occupants.map(({ id }) => id),
    periodMonths,
    startOn: typed.startOn,
    monthlyIdr: typed.monthlyIdr ?? room.monthlyIdr,
    periodPriceIdr: isPaidAhead(typed)
      ? (typed.periodPriceIdr ?? room.periodPrices[periodMonths] ?? null)
      : null,
    dueRule: dueRuleOf(typed, room),
    electricity: typed.electricity && { ...typed.electricity },
    water: typed.water && { ...typed.water },
    fees: ticked.map(({ fee, count }) => ({ code: fee.code, qty: Number(count) || 1 })),
    vehicles: ticked.flatMap(({ fee, plates }) =>
      plates
        .filter((plate) => plate.trim())
        .map((plate) => ({ feeCode: fee.code, plate, kind: vehicleKind(fee), note: null })),
    ),
    depositIdr: typed.depositIdr ?? room.depositIdr,
    depositPaidIdr: typed.depositPaidIdr,
    method: isOldDeposit(typed, room) ? 'OPENING' : typed.method,
    bookingLeaseId: bookingId,
    pets: typed.pets,
    isCouple: typed.isCouple,
    warningReason: typed.warningReason,
    prospectId,
    renewedLeaseId: null,
    billingStartOn: billing?.from ?? null,
  }
}

const vehicleKind = ({ code }: FeeChoice) => (code.includes('mobil') ? 'MOBIL' : 'MOTOR')
