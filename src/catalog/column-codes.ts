/*
 * Compares, at compile time only, the codes that table columns allow with the codes in the catalog
 * lists. Codes turns a list into a union, Same compares it with the column's union, and AllTrue
 * refuses the tuple if one pair differs. Nothing here runs, and the type-only imports load no
 * catalog. A code added on one side alone therefore stops the type check until the other side has
 * it.
 */
import type { CodeIn } from '../db/schema/tables'
import type { billing } from './billing'
import type { kos } from './kos'
import type { gate } from './kos-gate'

/**
 * Takes lists of objects with a code as well as lists of plain strings: guardianRelations gives
 * 'AYAH' | 'IBU' and so on, requestKinds its strings. The lists must stay "as const", or the codes
 * widen to string and no longer match.
 */
type Codes<List extends readonly unknown[]> = List[number] extends { code: infer Code }
  ? Code
  : List[number]
/**
 * The swapped tuples ask for assignability both ways and keep unions from being split. For 'A' |
 * 'B' against 'B' | 'C' the result is { stated: 'A'; named: 'C' }, so the error names the odd
 * codes.
 */
type Same<Stated, Named> = [Stated, Named] extends [Named, Stated]
  ? true
  : { stated: Exclude<Stated, Named>; named: Exclude<Named, Stated> }
/**
 * The constraint does the work: an element that is not true is a type error at its place in the
 * tuple.
 */
type AllTrue<Lists extends readonly true[]> = Lists

/** A code that a table states has its name here, and what is named here can be stored: types alone. */
export type ColumnCodes = AllTrue<
  [
    Same<CodeIn<'bill_invoices', 'status'>, Codes<typeof billing.invoiceStatuses>>,
    Same<CodeIn<'bill_invoice_lines', 'kind'>, Codes<typeof billing.lineKinds>>,
    Same<CodeIn<'bill_payments', 'method'>, Codes<typeof billing.paymentMethods>>,
    Same<CodeIn<'kos_units', 'status'>, Codes<typeof kos.unitStatuses>>,
    Same<CodeIn<'kos_unit_types', 'bed'>, Codes<typeof kos.beds>>,
    Same<CodeIn<'kos_unit_types', 'window'>, Codes<typeof kos.windows>>,
    Same<CodeIn<'kos_unit_types', 'ac'>, Codes<typeof kos.cooling>>,
    Same<CodeIn<'kos_leases', 'status'>, Codes<typeof kos.leaseStatuses>>,
    Same<CodeIn<'kos_prospects', 'source'>, Codes<typeof kos.prospectSources>>,
    Same<CodeIn<'kos_tickets', 'status'>, Codes<typeof kos.ticketStatuses>>,
    Same<CodeIn<'kos_tickets', 'category'>, Codes<typeof kos.ticketCategories>>,
    Same<CodeIn<'kos_tickets', 'urgency'>, Codes<typeof kos.ticketUrgencies>>,
    Same<CodeIn<'kos_tickets', 'area'>, Codes<typeof kos.ticketAreas>>,
    Same<CodeIn<'kos_packages', 'status'>, Codes<typeof kos.packageStatuses>>,
    Same<CodeIn<'kos_packages', 'kind'>, Codes<typeof kos.packageKinds>>,
    Same<CodeIn<'kos_packages', 'cod_mode'>, Codes<typeof kos.packageCodModes>>,
    Same<CodeIn<'kos_package_logs', 'event'>, Codes<typeof kos.packageEvents>>,
    Same<CodeIn<'kos_facilities', 'status'>, Codes<typeof kos.facilityStatuses>>,
    Same<CodeIn<'kos_facilities', 'cost_rule'>, Codes<typeof kos.gasCostRules>>,
    Same<CodeIn<'kos_announcements', 'level'>, Codes<typeof kos.announcementLevels>>,
    Same<CodeIn<'kos_guest_stays', 'relation'>, Codes<typeof kos.guestRelations>>,
    Same<CodeIn<'kos_guest_stays', 'pay_mode'>, Codes<typeof kos.guestPayModes>>,
    Same<CodeIn<'kos_guardians', 'relation'>, Codes<typeof gate.guardianRelations>>,
    Same<CodeIn<'kos_guardians', 'status'>, Codes<typeof gate.guardianStatuses>>,
    Same<CodeIn<'kos_guardian_requests', 'kind'>, Codes<typeof gate.requestKinds>>,
    Same<CodeIn<'kos_guard_tasks', 'status'>, Codes<typeof gate.taskStatuses>>,
    Same<CodeIn<'kos_guard_tasks', 'result'>, Codes<typeof gate.taskResults>>,
  ]
>
