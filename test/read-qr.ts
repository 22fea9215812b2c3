const masks = [
  (x: number, y: number) => (x + y) % 2,
  (_: number, y: number) => y % 2,
  (x: number) => x % 3,
  (x: number, y: number) => (x + y) % 3,
  (x: number, y: number) => (Math.floor(y / 2) + Math.floor(x / 3)) % 2,
  (x: number, y: number) => ((x * y) % 2) + ((x * y) % 3),
  (x: number, y: number) => (((x * y) % 2) + ((x * y) % 3)) % 2,
  (x: number, y: number) => (((x + y) % 2) + ((x * y) % 3)) % 2,
]

/** Reads a small printed QR code (up to 42 letters) from its dots, without mending any. */
export function readQr(dots: readonly number[][]): string {
  const top = dots.findIndex((row) => row.includes(1))
  const left = dots[top]?.indexOf(1) ?? -1
  if (left < 0) throw new Error('Nothing is printed')
  // The mark in the corner is seven modules wide.
  const module = (dots[top]!.indexOf(0, left) - left) / 7
  const size = (dots[top]!.lastIndexOf(1) + 1 - left) / module
  const isDark = (x: number, y: number) =>
    dots[Math.floor(top + (y + 0.5) * module)]?.[Math.floor(left + (x + 0.5) * module)] === 1
  if (![21, 25, 29].includes(size)) throw new Error(`A code of ${size} modules`)

  const mask = masks[[2, 3, 4].reduce((bits, x) => bits * 2 + Number(isDark(x, 8)), 0) ^ 0b101]!
  const isData = (x: number, y: number) =>
    x !== 6 &&
    y !== 6 &&
    !(x < 9 && (y < 9 || y >= size - 8)) &&
    !(x >= size - 8 && y < 9) &&
    !(size > 21 && Math.abs(x - (size - 7)) <= 2 && Math.abs(y - (size - 7)) <= 2)

  // Up and down in columns of two, from the right.
  let bits = ''
  let isUpward = true
  for (let right = size - 1; right > 0; right -= 2) {
    if (right === 6) right = 5
    for (let step = 0; step < size; step++) {
      const y = isUpward ? size - 1 - step : step
      for (const x of [right, right - 1])
        if (isData(x, y)) bits += Number(isDark(x, y) === (mask(x, y) !== 0))
    }
    isUpward = !isUpward
  }
  const value = (start: number, length: number) =>
    Number.parseInt(bits.slice(start, start + length), 2)
  if (value(0, 4) !== 0b0100) throw new Error('Not a text in bytes')
  return Array.from({ length: value(4, 8) }, (_, i) =>
    String.fromCharCode(value(12 + 8 * i, 8)),
  ).join('')
}
