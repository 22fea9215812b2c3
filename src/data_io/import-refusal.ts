import { AppError } from '../values/app-error'

/** Ends the reading of a picked file with a text for the user. */
export const refusal = (message: string) => new AppError('VALIDATION', message)

/** More text than this never belongs to 5,000 rows, and a phone could not hold it. */
export const maxTextBytes = 32 * 1024 * 1024

export const tooBig = () =>
  refusal('File terlalu besar untuk dibaca di HP. Bagi menjadi beberapa file')
