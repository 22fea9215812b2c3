import { nowIso } from '../../src/db/clock'
import type { LocalDb } from '../../src/db/local-db'
import { insertRow } from '../../src/db/rows'
import type { NewRow } from '../../src/db/schema/tables'
import type { Accounts } from './accounts'
import { type CloudCalls, Refusal } from './stand-in'
import type { Sync } from './sync'

/** What the page of a tenant sends with each kind of request. */
export interface LinkPayloads {
  BUKTI: { invoiceId: string; amount: number; invoiceNumber?: string; note?: string }
  SETUJU: {
    subject: 'KONTRAK' | 'CEK_MASUK' | 'HITUNG_KELUAR'
    /** Left out: only a remark or question. */
    answer?: 'SETUJU'
    /** Of a contract. */
    textHash?: string
    /** Of a room check or a settlement, with its version. */
    subjectId?: string
    revision?: string
    note?: string
  }
  /** 0: from month to month. */
  PERPANJANG: { months: number }
  KELUAR: { date: string }
  TOKEN_HABIS: object
  GANGGUAN: {
    locationId?: string
    unitId?: string
    area?: string
    category?: string
    urgency?: string
    note?: string
    tap?: 'GAS_HABIS' | 'GALON_HABIS' | 'WIFI_MATI' | 'BAU_GAS'
  }
  BERES: { ticketId: string; rating?: number; note?: string }
  BUKA_LAGI: { ticketId: string; note?: string }
  KLAIM_PAKET: { packageId?: string; awb?: string; note?: string }
  TAMU: {
    fromOn: string
    toOn: string
    guestName?: string
    relation?: string
    guestCount?: number
    guestGender?: 'L' | 'P'
    warnings?: string[]
  }
}

type Kind = keyof LinkPayloads

interface Extras {
  id?: string
  at?: string
  typedName?: string
  fileIds?: string[]
}

interface Sender {
  /** null: the page sent none, which only a fault of the cloud explains. */
  occupantId?: string | null
  leaseId: string | null
}

const stampsOf = (at: string) => ({ at, created_at: at, updated_at: at })

function linkRequest<K extends Kind>(
  { occupantId = null, leaseId }: Sender,
  kind: K,
  payload: LinkPayloads[K],
  { id = crypto.randomUUID(), at = nowIso(), typedName, fileIds }: Extras = {},
): NewRow<'kos_link_requests'> & { id: string } {
  return {
    id,
    occupant_id: occupantId,
    lease_id: leaseId,
    kind,
    payload_json: JSON.stringify(payload),
    file_ids_json: fileIds ? JSON.stringify(fileIds) : null,
    typed_name: typedName ?? null,
    ...stampsOf(at),
    deleted_at: null,
    version: 1,
  }
}

/** A request as it lies on a phone after a pull, for tests without a cloud; gives its id. */
export function receiveRequest<K extends Kind>(
  { db }: { db: LocalDb },
  from: Sender,
  kind: K,
  payload: LinkPayloads[K],
  extras?: Extras,
): string {
  const row = linkRequest(from, kind, payload, extras)
  insertRow(db, 'kos_link_requests', row)
  return row.id
}

type GuardianKind =
  | 'SETUJU_WALI'
  | 'TOLAK_WALI'
  | 'CABUT_WALI'
  | 'MATIKAN_PERMINTAAN'
  | 'NYALAKAN_PERMINTAAN'
  | 'BANGUNKAN'
  | 'HUBUNGI'
  | 'DIBACA_PENGHUNI'

interface GuardianExtras {
  id?: string
  at?: string
  /** When to wake the tenant. */
  dueAt?: string
  urgent?: boolean
  /** The name typed with a consent, or the id of the request that the tenant has read. */
  note?: string
}

/** Plays tenants and their guardians on the pages behind their links. */
export class Tenants {
  readonly calls: CloudCalls
  readonly #sync: Sync
  readonly #files = new Map<string, Blob>()

  constructor(accounts: Accounts, sync: Sync) {
    this.#sync = sync
    this.calls = {
      'GET /api/v1/kos/link-files/:id': (call) => {
        accounts.deviceOf(call)
        const file = this.#files.get(call.params.id ?? '')
        if (!file) throw new Refusal(404, 'NOT_FOUND', 'Foto tidak ditemukan.')
        return new Response(file)
      },
    }
  }

  /** Whose link it is must have reached the cloud. Gives the id of the request. */
  ask<K extends Kind>(
    trackCode: string,
    kind: K,
    payload: LinkPayloads[K],
    { photos = [], ...extras }: Omit<Extras, 'fileIds'> & { photos?: Blob[] } = {},
  ): string {
    const { id, lease_id } = this.#personAt('kos_lease_occupants', trackCode)
    const fileIds = photos.map((photo) => this.upload(photo))
    const from = { occupantId: String(id), leaseId: String(lease_id) }
    const row = linkRequest(from, kind, payload, {
      ...extras,
      ...(fileIds.length > 0 && { fileIds }),
    })
    this.#sync.write('kos_link_requests', row)
    return row.id
  }

  /** Gives the id under which phones ask for it. */
  upload(photo: Blob): string {
    const id = crypto.randomUUID()
    this.#files.set(id, photo)
    return id
  }

  /** The same for the guardian of a tenant. */
  askAsGuardian(
    trackCode: string,
    kind: GuardianKind,
    { id = crypto.randomUUID(), at = nowIso(), dueAt, urgent = false, note }: GuardianExtras = {},
  ): string {
    const guardian = this.#personAt('kos_guardians', trackCode)
    this.#sync.write('kos_guardian_requests', {
      id,
      guardian_id: guardian.id,
      occupant_id: guardian.occupant_id,
      location_id: this.#buildingOf(guardian.lease_id),
      kind,
      due_at: dueAt ?? null,
      urgent: Number(urgent),
      note: note ?? null,
      ...stampsOf(at),
      deleted_at: null,
      version: 1,
    })
    return id
  }

  #personAt(table: 'kos_lease_occupants' | 'kos_guardians', trackCode: string) {
    const person = this.#rows(table).find((row) => row.track_code === trackCode && !row.deleted_at)
    if (!person) throw new Error(`No ${table} has the link ${trackCode}`)
    return person
  }

  #buildingOf(leaseId: unknown) {
    const lease = this.#rows('kos_leases').find(({ id }) => id === leaseId)
    return this.#rows('kos_units').find(({ id }) => id === lease?.unit_id)?.location_id ?? null
  }

  #rows = (table: string) => this.#sync.log().rows(table) as Record<string, unknown>[]
}
