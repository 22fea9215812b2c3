/*
 * Turns requests stored in the database into a guardian's status, consent rows and guard tasks.
 * For each guardian the open requests are read once; followDecisions brings the row up to date,
 * and then each request runs its entry in effects. Ids come from the request through sharedIds, so
 * a request that is read again meets the row it made before. That matters because requests that
 * make no task, such as approvals, stay open and come by on later runs.
 */
import { isoUtc, timeOfContent } from '../../db/clock'
import type { LocalDb } from '../../db/local-db'
import { changeRow, findRow, insertRow } from '../../db/rows'
import type { NewRow, Row } from '../../db/schema/tables'
import { sharedIds } from '../../db/shared-ids'
import { gateConfig } from '../settings/gate-config'
import { consentHashSeenAt } from './consent-text'
import { isOpenTask } from './guard-task-steps'
import { type GuardianRequest, type GuardianRow, guardianStatusNow } from './guardian-status'
import { keptSince } from './purge-guardians'

/**
 * Takes over what these guardians, and their tenants about them, asked on the web pages. All that it
 * adds follows from the request alone, its times too: a phone that adds it later takes back nothing
 * that a guard has done since.
 */
export function applyGuardianRequests(
  db: LocalDb,
  guardianIds: readonly string[],
  onFailure: (error: unknown) => void,
) {
  // Each piece of work has its own transaction inside the outer one. An error goes to onFailure
  // and the loop carries on, so one bad request doesn't keep back the others.
  const attempt = (work: () => void) => {
    try {
      db.transaction(work)
    } catch (error) {
      onFailure(error)
    }
  }
  db.transaction(() => {
    for (const id of guardianIds) {
      // A request whose task was marked deleted stays out too, as the query asks only whether a
      // task row exists. Oldest comes first, so a task is added before a later request in the same
      // run reports it as read.
      const requests = openRequests(db, id)
      if (requests.length === 0) continue
      attempt(() => followDecisions(db, id, requests))
      // A kind without an entry in effects does nothing here; followDecisions has already been
      // given the whole list.
      for (const request of requests) attempt(() => effects[request.kind]?.(db, request))
    }
  })
}

/** Few: what became a task is left out, and what was read once the task was closed. */
const openRequests = (db: LocalDb, guardianId: string) =>
  db.select<GuardianRequest>(
    `SELECT r.* FROM kos_guardian_requests r
     WHERE r.guardian_id = ? AND r.deleted_at IS NULL
       AND NOT EXISTS (SELECT 1 FROM kos_guard_tasks t WHERE t.request_id = r.id)
       AND NOT (r.kind = 'DIBACA_PENGHUNI' AND EXISTS (SELECT 1 FROM kos_guard_tasks t
         WHERE t.request_id = r.note AND t.status NOT IN ('BARU', 'DIKERJAKAN')))
     ORDER BY r.at, r.id`,
    [guardianId],
  )

/** Brings the guardian's row up to what was decided, and keeps the consent. */
function followDecisions(db: LocalDb, id: string, requests: readonly GuardianRequest[]) {
  const guardian = findRow(db, 'kos_guardians', id)
  if (!guardian || guardian.deleted_at) return
  const now = guardianStatusNow(guardian, requests)
  const approval = requests.find((request) => request.id === now.consentRequest)
  // Noted before the guardian's row changes: the consent hash is worked out from that row as it is
  // stored now, and consent_id needs an id to point to.
  const consentId = approval && noteApproval(db, guardian, approval)
  // True only on the step into DICABUT. On later runs the row has that status already, and its
  // first revocation time, person and reason stay.
  const isStopped = now.status === 'DICABUT' && guardian.status !== 'DICABUT'
  changeRow(db, 'kos_guardians', guardian, {
    status: now.status,
    requests_on: Number(now.requestsOn),
    ...(isStopped && {
      revoked_at: now.revokedAt,
      revoked_by: now.revokedBy,
      revoke_reason: 'DIMINTA_PENGHUNI',
    }),
    ...(consentId && !guardian.consent_id && { consent_id: consentId }),
  })
}

/**
 * The request's note becomes the signer's name. The version gets a w in front, so version 2 would
 * be stored as w2.
 */
function noteApproval(db: LocalDb, guardian: GuardianRow, request: GuardianRequest) {
  return noteConsent(db, guardian, request, {
    id: sharedIds.guardianConsent(request.id),
    granted: 1,
    text_version: `w${gateConfig.consent.version}`,
    text_hash: consentHashSeenAt(db, guardian, request.at),
    signer_name: request.note,
  })
}

function noteConsent(
  db: LocalDb,
  { id: item_id, customer_id, name }: GuardianRow,
  { at }: GuardianRequest,
  consent: Pick<NewRow<'customer_consents'>, 'id' | 'granted'> &
    Partial<NewRow<'customer_consents'>>,
) {
  // Gives the id whether the row is new or was there before, so a repeated run can still link it.
  // The consent fields are spread last and win over the defaults above them.
  if (!findRow(db, 'customer_consents', consent.id)) {
    insertRow(db, 'customer_consents', {
      at,
      created_at: at,
      updated_at: timeOfContent(at, consent.text_hash),
      item_id,
      customer_id: customer_id ?? '',
      kind: gateConfig.consentKind,
      guardian_name: name,
      channel: gateConfig.consentChannelLink,
      ...consent,
    })
  }
  return consent.id
}

type Effect = (db: LocalDb, request: GuardianRequest) => void

/** What a request does besides changing the guardian's row. */
const effects: Record<string, Effect | undefined> = {
  BANGUNKAN: addTask,
  HUBUNGI: addTask,
  // The refusal gets a row of its own with granted 0, beside the approval. Only a missing guardian
  // is passed over; one marked deleted still gets the row.
  CABUT_WALI(db, request) {
    const guardian = findRow(db, 'kos_guardians', request.guardian_id)
    const id = sharedIds.guardianRevocation(request.id)
    if (guardian) noteConsent(db, guardian, request, { id, granted: 0 })
  },
  DIBACA_PENGHUNI(db, { note, at }) {
    // The note holds the id of the request that made the task, and the same sharedIds call as in
    // addTask leads from it to the task. A task that is already closed keeps its result.
    const task = findRow(db, 'kos_guard_tasks', note && sharedIds.guardTask(note))
    if (!task || task.deleted_at || !isOpenTask(task)) return
    changeRow(db, 'kos_guard_tasks', task, {
      status: 'SELESAI',
      result: 'DISAMPAIKAN',
      done_by: 'PENGHUNI',
      done_at: at,
    })
  },
}

function addTask(db: LocalDb, request: GuardianRequest) {
  const { id: request_id, location_id, occupant_id, guardian_id, kind, note, at } = request
  // A due time that is missing or can't be parsed falls back to the time of the request. Both go
  // through isoUtc, so 12:00 at +07:00 is kept as 05:00 UTC.
  const due = readableTime(request.due_at) ?? isoUtc(new Date(at))
  // Its task was forgotten here, as this request is about to be.
  if (due < keptSince()) return
  const home = db.selectOne<{ unit_id: string }>(
    `SELECT l.unit_id FROM kos_lease_occupants o JOIN kos_leases l ON l.id = o.lease_id
     WHERE o.id = ?`,
    [occupant_id],
  )
  // Needs no check for an existing row, since openRequests leaves out a request that has a task.
  // An occupant without a lease still gets a task, with unit_id null.
  insertRow(db, 'kos_guard_tasks', {
    id: sharedIds.guardTask(request_id),
    request_id,
    location_id,
    occupant_id,
    guardian_id,
    kind: kind as Row<'kos_guard_tasks'>['kind'],
    note,
    due_at: due,
    created_at: due,
    updated_at: timeOfContent(at, home?.unit_id),
    unit_id: home?.unit_id ?? null,
    urgent: request.urgent === 1 ? 1 : 0,
  })
}

/** The guard post sorts tasks by their time. */
const readableTime = (text: string | null) =>
  text && !Number.isNaN(Date.parse(text)) ? isoUtc(new Date(text)) : undefined
