/** A discount that applies by itself, as its row has it. */
export interface Promotion {
  id: string
  name: string
  type: string
  scope: string
  targetIds: string[]
  value: number | null
  buyQty: number | null
  getQty: number | null
  minQtyMilli: number | null
  usageLimit: number | null
  usageCount: number
  code: string | null
  startsAt: string | null
  endsAt: string | null
  active: boolean
  /** 0 is Sunday; null: every day. */
  daysOfWeek: number[] | null
  timeFrom: string | null
  timeTo: string | null
}
