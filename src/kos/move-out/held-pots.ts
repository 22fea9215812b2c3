/**
 * What a tenant who leaves still has with the house, in the order in which it is used: booking money
 * that pays only rent and use, free credit, and the deposit.
 */
export interface HeldMoney {
  bookingIdr: number
  creditIdr: number
  depositIdr: number
}

type Pot = keyof HeldMoney

const allPots: readonly Pot[] = ['bookingIdr', 'creditIdr', 'depositIdr']
/** Out of which damage is paid. */
export const potsForDamage: readonly Pot[] = ['creditIdr', 'depositIdr']

/** Out of which comes what the tenant has already spent in sales. */
export const potsForSpent: readonly Pot[] = ['depositIdr', 'bookingIdr', 'creditIdr']

/** Takes an amount as far as the money goes, and says out of which pots. */
export function takeFrom(held: HeldMoney, amountIdr: number, pots = allPots): HeldMoney {
  const taken: HeldMoney = { bookingIdr: 0, creditIdr: 0, depositIdr: 0 }
  let leftIdr = amountIdr
  for (const pot of pots) {
    taken[pot] = Math.min(held[pot], leftIdr)
    held[pot] -= taken[pot]
    leftIdr -= taken[pot]
  }
  return taken
}

export const sumOf = ({ bookingIdr, creditIdr, depositIdr }: HeldMoney) =>
  bookingIdr + creditIdr + depositIdr
