/** Halves go toward plus infinity: 2.5 → 3, -2.5 → -2. */
export const roundHalfUp = (value: number) => Math.floor(value + 0.5)

/** The rounding of every computed amount: halves go away from zero, and never to -0. */
export const roundMoney = (value: number) =>
  value < 0 ? 0 - roundHalfUp(-value) : roundHalfUp(value)

/** A share of an amount; the rate is in basis points. */
export const bpsOf = (amount: number, rateBps: number) => roundMoney((amount * rateBps) / 10_000)

/** Whole shares that add up to the total; what is left over goes to the largest fractions. */
export function splitByWeights(total: number, weights: readonly number[]): number[] {
  const sum = weights.reduce((a, b) => a + b, 0)
  if (sum <= 0 || total === 0) return weights.map(() => 0)
  const raw = weights.map((weight) => (total * weight) / sum)
  const shares = raw.map(Math.floor)
  const rest = total - shares.reduce((a, b) => a + b, 0)
  const fraction = (index: number) => raw[index]! - shares[index]!
  const byFraction = raw.map((_, index) => index).sort((a, b) => fraction(b) - fraction(a) || a - b)
  for (const index of byFraction.slice(0, rest)) shares[index]! += 1
  return shares
}
