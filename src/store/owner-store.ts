import { loadSession } from './session'
import { type OpenStore, StoreService } from './store-service'

/** For what the app does by itself, whoever is signed in; undefined without an active owner. */
export function ownerStoreService(app: OpenStore) {
  const owner = app.db.selectOne<{ id: string }>(
    `SELECT u.id FROM users u JOIN roles r ON r.id = u.role_id
     WHERE r.system_role = 'OWNER' AND u.active = 1 AND u.deleted_at IS NULL
     ORDER BY u.created_at, u.id LIMIT 1`,
  )
  return owner && new StoreService(app, loadSession(app.db, owner.id))
}
