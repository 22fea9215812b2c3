// Arithmetic in the field of 256 elements: a product is a sum of logarithms.
const exp: number[] = []
const log: number[] = []
for (let power = 0, value = 1; power < 255; power++) {
  exp[power] = value
  exp[power + 255] = value
  log[value] = power
  value = value < 128 ? value * 2 : (value * 2) ^ 0x11d
}

const multiply = (a: number, b: number) => (a && b ? exp[log[a]! + log[b]!]! : 0)

/** The codewords with which a reader repairs damage to this block. */
export function errorCorrection(block: readonly number[], count: number): number[] {
  let generator = [1]
  for (let i = 0; i < count; i++) {
    const shorter = generator
    generator = [...shorter, 0].map((c, j) => c ^ multiply(shorter[j - 1] ?? 0, exp[i]!))
  }

  const rest = [...block, ...Array<number>(count).fill(0)]
  for (const i of block.keys()) {
    const factor = rest[i]!
    for (const [j, c] of generator.entries()) rest[i + j]! ^= multiply(c, factor)
  }
  return rest.slice(block.length)
}
