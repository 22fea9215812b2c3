import type { Row, RowChanges } from '../../db/schema/tables'

export type Customer = Row<'customers'>

const isBlank = (value: unknown) =>
  value === null || value === undefined || (typeof value === 'string' && value.trim() === '')

/** Of these, the latest that anybody wrote down holds. */
const latest = {
  name: 'name',
  phone: 'phone',
  email: 'email',
  address: 'address',
  birth_date: 'birthDate',
  notes: 'notes',
} as const

/** These stay as they are where the main record has one. */
const firstKnown = { customer_group: 'customerGroup', tier: 'tier' } as const

export interface MergedValues {
  changes: RowChanges<'customers'>
  /** What changes, by the names that the activity log uses, in order. */
  labels: string[]
  /** The record that gives its member number away. */
  donor: Customer | undefined
}

/** What the main record takes over from the others, which come with the oldest first. */
export function mergedValues(main: Customer, others: readonly Customer[]): MergedValues {
  const changes: RowChanges<'customers'> = {}
  const labels: string[] = []
  const take = <C extends keyof Customer>(column: C, label: string, value: Customer[C]) => {
    if (value === main[column]) return
    Object.assign(changes, { [column]: value })
    labels.push(label)
  }

  const latestFirst = [main, ...others].sort(
    (a, b) => compare(b.updated_at, a.updated_at) || compare(b.id, a.id),
  )
  for (const [column, label] of entriesOf(latest)) {
    const known = latestFirst.find((row) => !isBlank(row[column]))
    if (known) take(column, label, known[column])
  }
  take('marketing_consent', 'marketingConsent', latestFirst[0]!.marketing_consent)
  for (const [column, label] of entriesOf(firstKnown)) {
    const known = isBlank(main[column]) && others.find((row) => !isBlank(row[column]))
    if (known) take(column, label, known[column])
  }
  const lender = !main.credit_limit && others.find(({ credit_limit }) => (credit_limit ?? 0) >= 1)
  if (lender) take('credit_limit', 'creditLimit', lender.credit_limit)
  const donor = isBlank(main.member_no)
    ? others.find(({ member_no }) => !isBlank(member_no))
    : undefined
  if (donor) {
    take('member_no', 'memberNo', donor.member_no)
    take('member_since', 'memberSince', main.member_since ?? donor.member_since)
  }
  return { changes, labels: labels.sort(), donor }
}

const compare = (a: string, b: string) => (a < b ? -1 : Number(a > b))

const entriesOf = <C extends string>(columns: Record<C, string>) =>
  Object.entries(columns) as [C, string][]
