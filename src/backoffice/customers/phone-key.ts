import { normalizePhone } from '../../values/account-rules'

const SHORTEST_PHONE = 6

/**
 * The number by which customers are told apart; undefined for one that is too short for that, or
 * masked: of a thousand people each, "0812•••••••890" looks the same.
 */
export function phoneKey(phone: string | null): string | undefined {
  const number = normalizePhone(phone)
  return number.length < SHORTEST_PHONE || /[•*]/.test(phone ?? '') ? undefined : number
}

/** The same digits in the same order, whatever stands between them; the country code may differ. */
export const phonePattern = (key: string) => `%${[...key.replace(/^0/, '')].join('%')}%`
