import { changeRow } from '../../db/rows'
import type { Row } from '../../db/schema/tables'
import { writeAudit } from '../../store/audit'
import { checkPin, hashPin, requirePinFormat } from '../../store/pin'
import type { StoreService } from '../../store/store-service'
import { AppError, notFound } from '../../values/app-error'

/** Anybody may change their own; guesses at the present PIN count like those at sign-in. */
export async function changeOwnPin(store: StoreService, present: string, next: string) {
  const { db, session } = store
  const readUser = () => {
    const user = db.selectOne<Row<'users'>>('SELECT * FROM users WHERE id = ?', [session.userId])
    if (!user) throw notFound('Pengguna')
    return user
  }
  const wrongPin = () => new AppError('LOGIN_FAILED', 'Username atau PIN salah')

  const pin = next.trim()
  requirePinFormat(pin)
  const { username, pin_hash: checked } = readUser()
  if (!(await checkPin(db, username, present.trim(), checked))) throw wrongPin()
  const pin_hash = await hashPin(pin)
  db.transaction(() => {
    const user = readUser()
    // Sync may have brought another PIN in the meantime.
    if (user.pin_hash !== checked) throw wrongPin()
    changeRow(db, 'users', user, { pin_hash })
    writeAudit(store, 'CHANGE_PIN', 'users', user.id)
  })
}
