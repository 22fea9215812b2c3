/**
 * Holds the choices, labels and text limits for support reports, and the checks that turn a bad
 * text into a message for the user. The form and the report views draw on the same lists, so a
 * category reads alike in both.
 */
export const reportCategories = [
  { value: 'APP_ERROR', label: 'Aplikasi error atau tertutup sendiri' },
  { value: 'SYNC', label: 'Data tidak sinkron' },
  { value: 'PRINTER', label: 'Printer atau struk' },
  { value: 'HOW_TO', label: 'Cara pakai' },
  { value: 'OTHER', label: 'Lainnya' },
] as const

/**
 * A code that isn't in the list reads as "Lainnya".
 */
export const categoryLabel = (code: string) =>
  reportCategories.find(({ value }) => value === code)?.label ?? 'Lainnya'

const statusLabels: Record<string, string> = {
  PENDING: 'Menunggu dikirim',
  RECEIVED: 'Diterima',
  IN_PROGRESS: 'Dikerjakan',
  NEED_INFO: 'Butuh info dari Anda',
  DONE: 'Selesai',
}

/**
 * An unknown status is shown as its bare code.
 */
export const statusLabel = (code: string) => statusLabels[code] ?? code

export const MAX_PICTURES = 3
export const MAX_TEXT = 2_000
export const MIN_STORY = 10

/** Each sign counts once, whatever it is made of. */
export function checkSupportText(text: string, minimum: number) {
  // Outer spaces don't count, and spreading splits by code point: an emoji of length 2 counts 1.
  const { length } = [...text.trim()]
  if (length < minimum) return 'TOO_SHORT'
  return length > MAX_TEXT ? 'TOO_LONG' : undefined
}

/**
 * The numbers in these texts are written out, so they must be changed along with MIN_STORY and
 * MAX_TEXT.
 */
const storyProblems = {
  TOO_SHORT: 'Ceritakan sedikit lebih panjang (paling sedikit 10 huruf).',
  TOO_LONG: 'Cerita terlalu panjang (paling banyak 2.000 huruf).',
}

export function storyProblem(story: string) {
  const problem = checkSupportText(story, MIN_STORY)
  return problem && storyProblems[problem]
}

export const whatsAppMissing = 'Isi nomor WhatsApp supaya tim bisa menghubungi Anda.'
