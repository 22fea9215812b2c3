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

export const errorText = (error: unknown) =>
  error instanceof AppError ? error.message : `Terjadi kesalahan: ${String(error)}`
