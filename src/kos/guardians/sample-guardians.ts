import { nowIso } from '../../db/clock'
import { insertRow } from '../../db/rows'
import { sharedIds } from '../../db/shared-ids'
import type { StoreService } from '../../store/store-service'
import { listGateTenants } from '../gate/gate-tenants'
import { gatePostLocationId } from '../settings/gate-config'
import { addGuardian, guardianForm } from './add-guardian'
import { recordGuardianConsent } from './guardian-steps'

/** A mother who may see when her daughter comes home, and who waits for a call. */
export function seedSampleGuardians(store: StoreService) {
  const [tenant] = listGateTenants(store)
  const { occupantId, unitId, displayName } = tenant!
  const { values } = guardianForm(store, occupantId)
  const mother = { ...values, name: 'Yanti Safitri', phone: '081200000090' }
  const { id: guardian_id } = addGuardian(store, occupantId, mother)
  recordGuardianConsent(store, guardian_id, displayName)
  // As it arrives from the page on which she asks.
  const at = nowIso()
  insertRow(store.db, 'kos_guard_tasks', {
    id: sharedIds.guardTask('contoh'),
    request_id: 'contoh',
    guardian_id,
    occupant_id: occupantId,
    unit_id: unitId,
    location_id: gatePostLocationId(store.db),
    kind: 'HUBUNGI',
    due_at: at,
    created_at: at,
    updated_at: at,
  })
}
