import type { PermissionKey } from '../catalog/access-catalog'
import type { LocalDb } from '../db/local-db'
import type { Row } from '../db/schema/tables'
import type { StoreService } from '../store/store-service'
import { AppError } from '../values/app-error'
import type { Day } from '../values/days'
import type {
  ChargeLineDraft,
  LeaseBillingRef,
  OccupantSpan,
  RentPlan,
} from './plan/rent-plan-types'
import type { Month } from './terms/terms'

/** What a kind of business adds to the bills of one schedule; all of it was read before. */
export interface ScheduleSource {
  ref: LeaseBillingRef
  /** null: the terms say how many live there. */
  occupants: OccupantSpan[] | null
  /**
   * The charges beside the terms, for the plan made from the terms alone. A charge never goes on a
   * bill that was issued already.
   */
  extraLines(plan: RentPlan, isIssued: (period: Month) => boolean): ChargeLineDraft[]
}

/** How one kind of business is billed. Each edition registers its own at the start. */
export interface BillingApp {
  code: string
  permission: PermissionKey
  /** Credit of these kinds is kept for something and pays no bill; the last one is the deposit. */
  heldCreditRefs: readonly string[]
  /** What a kind of line is called in sales; undefined: as on the bill. */
  saleLineLabel(db: LocalDb, schedule: Row<'bill_schedules'>, kind: string): string | undefined
  /** Whose deposit may pay the bills of a schedule, in the order in which they are asked. */
  depositRefIds(db: LocalDb, schedule: Row<'bill_schedules'>): string[]
  /** Those of them who will get another bill. */
  customersToBill(db: LocalDb, customerIds: readonly string[]): ReadonlySet<string>
  /**
   * Reads for all schedules at once: the number of queries doesn't grow with them. When it fails,
   * each is asked for alone.
   */
  loadSources(
    db: LocalDb,
    schedules: readonly Row<'bill_schedules'>[],
    until: Day,
  ): ReadonlyMap<string, ScheduleSource>
}

const billingApps = new Map<string, BillingApp>()

export const registerBillingApp = (app: BillingApp) => void billingApps.set(app.code, app)

export function billingAppFor(code: string): BillingApp {
  const app = billingApps.get(code)
  if (!app) throw new AppError('BILLING_APP', `Aplikasi tagihan ${code} belum terpasang`)
  return app
}

export function requireBillingPermission(store: StoreService, code: string, key: PermissionKey) {
  billingAppFor(code)
  store.requirePermission(key)
}
