import type { Day } from '../../values/days'
import type { JsonObject } from '../../values/json'

export interface VehicleInput {
  /** null: no fee is asked for it. */
  feeCode: string | null
  plate: string
  /** "MOTOR", "MOBIL", "SEPEDA" or "LAIN" */
  kind: string
  note: string | null
}

/** A monthly fee by its code in the building's list. */
export interface LeaseFeeInput {
  code: string
  qty: number
  /** As the lease before had it: so it stays once the list no longer has it. */
  before?: JsonObject | undefined
}

/** All that makes a lease; null: as the room, its type or its building has it. */
export interface NewLeaseInput {
  unitId: string
  /** Somebody known, or else the name and phone of somebody new. */
  customerId: string | null
  name: string | null
  phone: string | null
  /** Customers who live there as well. */
  occupantIds: readonly string[]
  /** 1, 3, 6 or 12; 0: until somebody ends it. */
  periodMonths: number
  startOn: Day
  monthlyIdr: number | null
  /** Only where the rent is paid for several months at once. */
  periodPriceIdr: number | null
  dueRule: string | null
  electricity: JsonObject | null
  water: JsonObject | null
  fees: readonly LeaseFeeInput[]
  vehicles: readonly VehicleInput[]
  depositIdr: number
  depositPaidIdr: number
  /** Of what is paid now: "CASH", "TRANSFER" or "QRIS_STATIC"; "OPENING": held since before the app was in use */
  method: string
  /** The booking that becomes this lease. */
  bookingLeaseId: string | null
  /** "kucing" */
  pets: readonly string[]
  isCouple: boolean
  /** Why the house rules are passed over. */
  warningReason: string | null
  prospectId: string | null
  /** The lease that this one renews. */
  renewedLeaseId: string | null
  /** From when on rent is billed; null: from the first day. */
  billingStartOn: Day | null
}

export interface CreatedLease {
  leaseId: string
  /** null: nothing is due yet. */
  firstInvoiceId: string | null
  /** Parking that is full now. */
  quotaNotes: string[]
}

/** As the room has it, month by month, and nothing is paid yet. */
export const plainLease = {
  customerId: null,
  name: null,
  phone: null,
  occupantIds: [],
  periodMonths: 0,
  monthlyIdr: null,
  periodPriceIdr: null,
  dueRule: null,
  electricity: null,
  water: null,
  fees: [],
  vehicles: [],
  depositIdr: 0,
  depositPaidIdr: 0,
  method: 'CASH',
  bookingLeaseId: null,
  pets: [],
  isCouple: false,
  warningReason: null,
  prospectId: null,
  renewedLeaseId: null,
  billingStartOn: null,
} satisfies Partial<NewLeaseInput>
