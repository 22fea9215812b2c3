/*
 * Checks which parts of a diagnostic text are replaced and which stay readable, how long that
 * takes, and what is left where a long text is cut.
 */
import { expect, test } from 'vitest'
import { redactDiagnosticText } from './redact'

// Near misses stand beside the hits: 40 letters and digits are a token, 40 letters alone are not;
// a document number and a count of eight digits stay.
test.each([
  ['https://x.id/a?token=abc&id=5', 'https://x.id/a?token=…&id=…'],
  ['authorization: bearer abc.def', 'authorization: Bearer <token>'],
  [`key ${'a1'.repeat(16)}`, 'key <token>'],
  [`id ${'Z'.repeat(39)}1`, 'id <token>'],
  [`word ${'Z'.repeat(40)}`, `word ${'Z'.repeat(40)}`],
  ['/home/sari/data and /storage/emulated/0/ktp.jpg', '~/data and <berkas>'],
  ['sari@kos.id wrote "Kamar 12"', '<email> wrote "…"'],
  ['near Jl. Melati 5, Bandung', 'near <alamat>, Bandung'],
  ['call 0812-3456-7890 about INV-H1-20260315-0001', 'call <angka> about INV-H1-20260315-0001'],
  ['NIK 3174010101900001', 'NIK <angka>'],
  ['12345678 rooms', '12345678 rooms'],
])('"%s" becomes "%s"', (text, redacted) => expect(redactDiagnosticText(text)).toBe(redacted))

// Each text has 80,000 characters, on which a pattern that backtracks from every position would
// run far too long.
test.each([
  ['a-', 40_000],
  ['1-', 40_000],
  ['a.', 40_000],
])('a long text of "%s" takes no time', (part, count) => {
  const start = performance.now()
  redactDiagnosticText(part.repeat(count))
  expect(performance.now() - start).toBeLessThan(1000)
})

test('wherever a long text is cut, no half of a secret stays', () => {
  const secrets = '"Sari Dewi Lestari" 0812 3456 7890 sari.dewi@kos.example '
  // Shifts the secrets by a few characters each time, so that a cut at a fixed length falls on
  // different places within them.
  for (let before = 3600; before < 4050; before += 7) {
    const redacted = redactDiagnosticText(`${'x '.repeat(before / 2)}${secrets.repeat(20)}`)
    expect(redacted).not.toMatch(/Sar|Dew|081|sari/)
    // Guards against passing by throwing away nearly the whole text.
    expect(redacted.length).toBeGreaterThan(3000)
  }
})
