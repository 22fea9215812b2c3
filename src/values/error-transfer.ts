/*
 * Carries thrown errors through comlink with all that an AppError adds. The sending side flattens
 * the value with `plainError`, and the receiving side rebuilds it with `restoredError` and throws
 * it. Handlers belong to one side only, so core and page must each call `keepErrorsWhole` before
 * an error crosses.
 */
import { type TransferHandler, transferHandlers } from 'comlink'
import { AppError } from './app-error'

interface Thrown {
  value: unknown
}

interface PlainError {
  app?: Pick<AppError, 'code' | 'details' | 'field' | 'problems'>
  name: string
  message: string
  stack: string | undefined
}

/** An error crosses between core and page whole; by itself comlink would drop its code and details. */
export function keepErrorsWhole() {
  const standard = transferHandlers.get('throw') as TransferHandler<Thrown, unknown>
  const whole: TransferHandler<Thrown, PlainError> = {
    canHandle: standard.canHandle,
    // The empty list means that nothing is transferred: the plain object is cloned.
    serialize: ({ value }) => [plainError(value), []],
    deserialize(plain) {
      throw restoredError(plain)
    },
  }
  transferHandlers.set('throw', whole)
}

export function plainError(value: unknown): PlainError {
  // Code can throw anything: a thrown 'x' travels as an Error with the message "x".
  const error = value instanceof Error ? value : new Error(String(value))
  return {
    ...(error instanceof AppError && {
      app: {
        code: error.code,
        details: error.details,
        field: error.field,
        problems: error.problems,
      },
    }),
    name: error.name,
    message: error.message,
    stack: error.stack,
  }
}

export function restoredError({ app, name, message, stack }: PlainError) {
  // A real AppError has to be built here, as `errorText` asks `instanceof`. Other classes are not
  // restored: a TypeError arrives as an Error that bears its name.
  const error = app
    ? Object.assign(new AppError(app.code, message, app.details), {
        field: app.field,
        problems: app.problems,
      })
    : new Error(message)
  error.name = name
  if (stack) error.stack = stack
  return error
}
