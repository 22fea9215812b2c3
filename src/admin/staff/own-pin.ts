/*
 * Replaces the PIN of the person signed in. The new one is checked and hashed before
 * changeAfterPin is given the present one, and the new hash and its audit entry are written in the
 * callback.
 */
import { changeRow, findRow } from '../../db/rows'
import { writeAudit } from '../../store/audit'
import { changeAfterPin, hashPin, requirePinFormat } from '../../store/pin'
import type { StoreService } from '../../store/store-service'
import { AppError } from '../../values/app-error'

/** Anybody may change their own; guesses at the present PIN count like those at sign-in. */
export async function changeOwnPin(store: StoreService, present: string, next: string) {
  const { db, session } = store
  const pin = next.trim()
  requirePinFormat(pin)
  // Hashing is asynchronous and the callback below is not, so the hash has to be ready beforehand.
  const pin_hash = await hashPin(pin)
  const check = {
    read: () => findRow(db, 'users', session.userId),
    pin: present.trim(),
    wrongPin: new AppError('LOGIN_FAILED', 'Username atau PIN salah').at('present'),
  }
  await changeAfterPin(db, check, (user) => {
    changeRow(db, 'users', user, { pin_hash })
    writeAudit(store, 'CHANGE_PIN', 'users', user.id)
  })
}
