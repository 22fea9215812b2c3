/** 1250000 → "1.250.000" */
export const groupDigits = (amount: number) => String(amount).replace(/\B(?=(\d{3})+(?!\d))/g, '.')

/** 1250000 → "Rp1.250.000", -5000 → "-Rp5.000" */
export const rupiahText = (amount: number) =>
  `${amount < 0 ? '-' : ''}Rp${groupDigits(Math.abs(amount))}`

const MAX_DIGITS = 12

/** What a money field shows after an edit: grouped digits only, and nothing once it is cleared. */
export function groupTypedDigits(typed: string) {
  const digits = typed.replace(/\D/g, '').slice(0, MAX_DIGITS)
  return digits && groupDigits(Number(digits))
}

export const amountOf = (shown: string) => Number(shown.replaceAll('.', '')) || 0
