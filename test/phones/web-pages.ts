/*
 * Plans random steps around the web pages of tenants and guardians. Asks from those pages pick
 * their subject from the cloud's log and go out through `tenants`, while the staff's steps look in
 * the phone's own database and work on the store given to `run`. A plan without a fitting row
 * gives undefined. Otherwise the row is picked while planning, except that a bill is drawn only in
 * `run`.
 */
import { newId, stableIdFromText } from '../../src/db/ids'
import type { Row } from '../../src/db/schema/tables'
import { addGuardian } from '../../src/kos/guardians/add-guardian'
import { decideLinkGuest } from '../../src/kos/guests/decide-link-guest'
import { acceptTransferProof, rejectTransferProof } from '../../src/kos/link/transfer-proofs'
import { businessToday } from '../../src/store/business-zone'
import { addDays } from '../../src/values/days'
import type { StandInCloud } from '../cloud/cloud'
import type { House, Operation } from '../money/house'

/** Web pages make ids that don't begin with the time; numbers of tickets follow from them. */
const requestId = () => stableIdFromText(newId())

/** What tenants and guardians ask on their pages, and what people on several phones make of it. */
export function webPages({ sync, tenants }: StandInCloud): Operation[] {
  // The log is read anew at each call, and the caller names the row type; nothing checks it.
  const inCloud = <R>(table: string) => sync.log().rows(table) as R[]

  // The bill and the person are drawn apart, so a proof may name a bill of another tenant.
  const asked: Operation = {
    name: 'asked on a tenant’s page',
    weight: 40,
    plan({ db, random }) {
      const bills = inCloud<Row<'bill_invoices'>>('bill_invoices').filter(
        ({ status }) => status === 'ISSUED' || status === 'PART',
      )
      const people = inCloud<Row<'kos_lease_occupants'>>('kos_lease_occupants')
      if (people.length === 0) return undefined
      const person = random.oneOf(people)
      // Made outside `run`, so running the same plan again would send the same id.
      const ask = { id: requestId() }
      const today = businessToday(db)
      // With no open bill the draw is skipped and `run` never picks from an empty list.
      const isTransfer = bills.length > 0 && random.percent(60)
      const run = () => {
        if (isTransfer) {
          // The amount is the bill's whole subtotal, even where the bill is already paid in part.
          const { id: invoiceId, subtotal_idr: amount } = random.oneOf(bills)
          return tenants.ask(person.track_code!, 'BUKTI', { invoiceId, amount }, ask)
        }
        // With open bills about 60 in 100 asks are transfers, 20 guests and 20 disturbances;
        // without any, guests and disturbances share evenly.
        if (random.percent(50)) {
          const stay = { fromOn: today, toOn: addDays(today, random.from(1, 4)), guestCount: 2 }
          return tenants.ask(person.track_code!, 'TAMU', stay, ask)
        }
        return tenants.ask(person.track_code!, 'GANGGUAN', { category: 'LISTRIK' }, ask)
      }
      return { run }
    },
  }

  const askedByGuardian: Operation = {
    name: 'asked on a guardian’s page',
    plan({ random }) {
      const guardians = inCloud<Row<'kos_guardians'>>('kos_guardians')
      if (guardians.length === 0) return undefined
      const { track_code } = random.oneOf(guardians)
      // SETUJU_WALI stands twice, so an even draw gives it two times in five.
      const kinds = ['SETUJU_WALI', 'SETUJU_WALI', 'BANGUNKAN', 'HUBUNGI', 'CABUT_WALI'] as const
      const kind = random.oneOf(kinds)
      return {
        run: () => tenants.askAsGuardian(track_code!, kind, { id: requestId(), note: 'Ibu' }),
      }
    },
  }

  // Needs both a finished ticket and a tenant. They are drawn apart, so the answer may come from a
  // tenant who has nothing to do with the ticket.
  const answered: Operation = {
    name: 'repair answered on a tenant’s page',
    plan({ random }) {
      const inCloud = <R>(table: string) => sync.log().rows(table) as R[]
      const done = inCloud<Row<'kos_tickets'>>('kos_tickets').filter(
        ({ status }) => status === 'SELESAI',
      )
      const people = inCloud<Row<'kos_lease_occupants'>>('kos_lease_occupants')
      if (done.length === 0 || people.length === 0) return undefined
      const ticketId = random.oneOf(done).id
      const { track_code } = random.oneOf(people)
      const kind = random.oneOf(['BERES', 'BUKA_LAGI'] as const)
      return { run: () => tenants.ask(track_code!, kind, { ticketId }, { id: newId() }) }
    },
  }
  return [asked, askedByGuardian, answered, guardianAdded, proofChecked, guestDecided]
}

const guardianAdded: Operation = {
  name: 'guardian added',
  plan({ db, random }) {
    const people = db.select<{ id: string }>('SELECT id FROM kos_lease_occupants ORDER BY id')
    if (people.length === 0) return undefined
    // The query sorts by id, so equal rows and an equal draw give the same person.
    const { id } = random.oneOf(people)
    // Several phones may note the same one.
    const phone = random.oneOf(['081311111111', '081322222222'])
    const guardian = { name: 'Ibu Rina', phone, relation: 'IBU', relationNote: '' }
    return {
      run: (store) =>
        addGuardian(store, id, { ...guardian, minor: false, away: true, vehicle: false }),
    }
  },
}

/** Everybody sees the same few first, and types what they think came in. */
const proofChecked: Operation = {
  name: 'transfer checked',
  weight: 150,
  plan(house) {
    const { random } = house
    const [proof] = waiting(house, 'BUKTI')
    if (!proof) return undefined
    // The amount is drawn without a look at the proof, so it may differ from what the tenant
    // claimed. Whether to accept is drawn only in `run`.
    const amount = random.oneOf([300_000, 1_000_000, random.from(1, 3_000_000)])
    return {
      run: (store) =>
        random.percent(85)
          ? acceptTransferProof(store, proof.id, amount)
          : rejectTransferProof(store, proof.id, 'Belum masuk'),
    }
  },
}

/**
 * Gives at most one row, the newest undecided request of a kind. The id settles equal times, so
 * phones with the same rows pick the same request. `->>` gives NULL for a missing decision as well
 * as for a JSON null.
 */
const waiting = ({ db }: House, kind: string) =>
  db.select<Row<'kos_link_requests'>>(
    `SELECT * FROM kos_link_requests WHERE kind = ? AND payload_json ->> 'decision' IS NULL
     ORDER BY at DESC, id LIMIT 1`,
    [kind],
  )

const guestDecided: Operation = {
  name: 'guest of a tenant decided',
  weight: 20,
  plan({ db, random }) {
    const [stay] = db.select<Row<'kos_guest_stays'>>(
      "SELECT * FROM kos_guest_stays WHERE status = 'MENUNGGU' ORDER BY created_at DESC, id LIMIT 1",
    )
    // Drawn even when no guest is waiting; `stay &&` then turns the plan into undefined.
    const accepts = random.percent(60)
    return stay && { run: (store) => decideLinkGuest(store, stay.id, accepts, 'Kamar penuh') }
  },
}
