/** A failure that is meant for the user: the message is shown as it stands. */
export class AppError extends Error {
  readonly code: string
  readonly details: string | undefined
  /** The form field whose text was refused. */
  field: string | undefined
  /** A long form says at once what is wrong with each of its fields. */
  problems: Readonly<Record<string, string>> | undefined

  constructor(code: string, message: string, details?: string) {
    super(message)
    this.name = 'AppError'
    this.code = code
    this.details = details
  }

  /** `throw new AppError('INVALID', 'Username sudah dipakai').at('username')` */
  at(field: string | undefined) {
    this.field = field
    return this
  }

  override toString() {
    return `${this.code}: ${this.message}${this.details ? ` [${this.details}]` : ''}`
  }
}

export const notFound = (what: string) => new AppError('NOT_FOUND', `${what} tidak ditemukan`)

/** In the first minutes on a phone not all of the app is there yet; each browser has its own words. */
export const isNotLoaded = (error: unknown) =>
  error instanceof Error &&
  /dynamically imported module|importing a module script/i.test(error.message)

export function errorText(error: unknown) {
  if (error instanceof AppError) return error.message
  return isNotLoaded(error)
    ? 'Bagian aplikasi ini belum diunduh. Sambungkan HP ke internet sebentar, lalu coba lagi.'
    : `Terjadi kesalahan: ${String(error)}`
}
