import { findRow } from '../../db/rows'
import { checkPinByName } from '../../store/pin'
import { permissionsOf } from '../../store/session'
import type { StoreService } from '../../store/store-service'
import { AppError } from '../../values/app-error'

/** A supervisor who stands by and types their name and PIN on somebody else's phone. */
export interface SupervisorApproval {
  username: string
  pin: string
}

/**
 * Who answers for a sale that is taken back: the signed-in person if they may, else a supervisor.
 * It waits for the PIN, so it comes before the transaction; what it gives names the approver there.
 */
export async function resolveApprover(
  store: StoreService,
  approval: SupervisorApproval | undefined,
): Promise<() => string> {
  const { db, session } = store
  if (store.hasPermission('sales.void')) return () => session.userId
  if (!approval) {
    throw new AppError('APPROVAL_REQUIRED', 'Tindakan ini memerlukan otorisasi supervisor')
  }
  const wrongPin = new AppError('APPROVAL_INVALID', 'Username atau PIN supervisor salah')
  const supervisor = await checkPinByName(db, approval.username, approval.pin, wrongPin)
  return () => {
    const { id, role_id } = supervisor()
    const role = findRow(db, 'roles', role_id)
    if (!role || !new Set<string>(permissionsOf(role)).has('sales.void')) {
      throw new AppError(
        'FORBIDDEN',
        'Supervisor tersebut tidak memiliki hak untuk menyetujui tindakan ini',
      )
    }
    return id
  }
}
