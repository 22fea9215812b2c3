const grouped = (digits: string) => digits.replace(/\B(?=(\d{3})+(?!\d))/g, '.')

/** 1250000 → "1.250.000" */
export const groupDigits = (amount: number) => grouped(String(amount))

/** 1250000 → "Rp1.250.000", -5000 → "-Rp5.000" */
export const rupiahText = (amount: number) =>
  `${amount < 0 ? '-' : ''}Rp${groupDigits(Math.abs(amount))}`

export const amountOf = (shown: string) => Number(shown.replaceAll('.', '')) || 0

const MAX_DIGITS = 12
const digitsIn = (text: string) => text.replace(/\D/g, '')

/**
 * What a money field shows after an edit: grouped digits only, and nothing once it is cleared. The
 * caret keeps the digits that follow it.
 */
export function editAmount(typed: string, caret = typed.length) {
  const after = digitsIn(typed.slice(caret))
  const before = digitsIn(typed.slice(0, caret)).slice(0, MAX_DIGITS - after.length)
  // Whoever has taken away the 1 of 1.050.000 will type a 2 there: until then the 0 has to stay.
  const text = grouped(before ? (before + after).replace(/^0+(?=\d)/, '') : after)
  return { text, caret: caretBefore(text, after.length) }
}

/** Of the two sides of a dot it takes the left one, so that backspace gets past the dot. */
function caretBefore(text: string, digitsAfter: number) {
  let caret = text.length
  for (let left = digitsAfter; caret > 0 && (left > 0 || text[caret - 1] === '.'); caret -= 1) {
    if (text[caret - 1] !== '.') left -= 1
  }
  return caret
}
