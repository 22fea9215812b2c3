const MAX = 2000

/** The latest entry stands at the end, so notes that grew too long lose their beginning. */
export const newestNotes = (notes: string) => notes.trim().slice(-MAX).trim() || null
