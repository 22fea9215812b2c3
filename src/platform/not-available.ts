import { AppError } from '../values/app-error'

/** For what only an app from a package could do. The text tells the user how to go on. */
export const notAvailable = (text: string) => new AppError('NOT_AVAILABLE', text)
