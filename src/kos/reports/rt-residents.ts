/*
 * Makes the list of residents for the head of the neighbourhood, as rows for the screen, as text
 * and as PDF, and notes who has been reported. All three forms take their people from rtBuilding,
 * so the same choice of building gives the same residents. What they share is the reported date in
 * a tenant's profile: a resident without one is unreported until markRtReported sets it. Opening
 * identity numbers and marking people need different permissions.
 */
import { changeRow } from '../../db/rows'
import { type Delivery, pdfDelivery } from '../../printing/delivery'
import { writeAudit } from '../../store/audit'
import { businessToday } from '../../store/business-zone'
import type { StoreService } from '../../store/store-service'
import { addDays, shortDateText } from '../../values/days'
import {
  buildingChoices,
  buildingNames,
  chosenBuildingId,
  storedKosSetting,
} from '../settings/kos-settings'
import { countUnreported, listResidents, listTenantsForRt } from '../tenants/residents'
import { writeProfile } from '../tenants/save-tenant'
import { tenantProfile } from '../tenants/tenant-detail'

export type RtResidents = ReturnType<typeof rtResidents>

/** Each building has a neighbourhood of its own, whose head hears only of those who live there. */
function rtBuilding(store: StoreService, chosen: string | undefined) {
  const { db } = store
  // Read once and then filtered for each building, so the labels and the chosen list come from the
  // same residents.
  const all = listResidents(store)
  const buildings = buildingChoices(db)
  const locationId = chosenBuildingId(db, chosen)
  // With no buildings to choose from this filter is not used, and everybody is listed.
  const livingIn = (id: string) => all.filter((resident) => resident.locationId === id)
  return {
    locationId,
    buildings: buildings.map(({ value, label }) => {
      // Counts the people of this building, not of the chosen one: with two unreported "Melati 2"
      // becomes "Melati 2 (2 belum)", with none it stays bare.
      const unreported = livingIn(value).filter(({ reportedAt }) => !reportedAt).length
      return { value, label: unreported > 0 ? `${label} (${unreported} belum)` : label }
    }),
    residents: buildings.length > 0 ? livingIn(locationId) : all,
  }
}

/** Who lives here, and of whom the head of the neighbourhood has not heard yet. */
export function rtResidents(store: StoreService, building?: string) {
  // The chosen id and the labels pass through unchanged. Who may not manage customers gets no
  // unreported ids, though the rows still tell who is not reported.
  const { residents, ...choice } = rtBuilding(store, building)
  return {
    ...choice,
    canIncludeNik: store.hasPermission('customers.sensitive'),
    unreportedIds: store.hasPermission('customers.manage')
      ? residents.filter(({ reportedAt }) => !reportedAt).map(({ customerId }) => customerId)
      : [],
    rows: residents.map(({ customerId, name, roomCode, originCity, movedInOn, reportedAt }) => ({
      customerId,
      title: `${roomCode} · ${name}`,
      details: joined([
        originCity && `Asal ${originCity}`,
        movedInOn && `Masuk ${shortDateText(movedInOn)}`,
        reportedAt ? `Dilaporkan ${shortDateText(reportedAt)}` : 'Belum dilaporkan',
      ]),
      isReported: Boolean(reportedAt),
    })),
  }
}

/**
 * Leaves out null and empty parts, so that no separator is left over: "Asal Solo", null and "Belum
 * dilaporkan" give "Asal Solo · Belum dilaporkan".
 */
const joined = (parts: readonly (string | null)[]) => parts.filter(Boolean).join(' · ')

/** How many have lived here long enough to be reported, and were not. */
export const countDueForRtReport = (store: StoreService) =>
  countUnreported(store, addDays(businessToday(store.db), -rtReportDays(store)))

/**
 * A setting that is missing or no whole number counts as one day: on 28 Feb, those who moved in on
 * 27 Feb or earlier are due.
 */
function rtReportDays({ db }: StoreService) {
  const { rtReportDays: days } = storedKosSetting(db)
  return Number.isSafeInteger(days) ? (days as number) : 1
}

/** The list as the head of the neighbourhood gets it. Who may not open identity numbers sends none. */
export async function rtListText(store: StoreService, withNik: boolean, building?: string) {
  return (await rtListLines(store, withNik, building)).join('\n')
}

/**
 * Takes the same lines as the text, so that both say the same.
 */
export const rtListPdf = async (
  store: StoreService,
  withNik: boolean,
  building?: string,
): Promise<Delivery> =>
  pdfDelivery('daftar-penghuni-rt', 'Daftar penghuni', await rtListLines(store, withNik, building))

async function rtListLines(store: StoreService, withNik: boolean, building: string | undefined) {
  const { db } = store
  const { locationId, residents: all } = rtBuilding(store, building)
  // Numbers need both the wish and the permission. Without the permission the wish is dropped
  // instead of refused, so the list can still be sent.
  const mayOpenNik = store.hasPermission('customers.sensitive')
  const residents = await listTenantsForRt(store, withNik && mayOpenNik, all)
  const business = db.selectOne<{ name: string }>('SELECT name FROM business_profile')
  // A set, so that a building named like the business is not written twice. "Kos" stands in when
  // the business has no name.
  const names = new Set([business?.name || 'Kos', buildingNames(db)(locationId)])
  return [
    `Daftar penghuni ${joined([...names])} per ${shortDateText(businessToday(db))}`,
    '',
    ...residents.map(({ roomCode, name, nik, originCity, phone, movedInOn }, index) =>
      joined([
        `${index + 1}. Kamar ${roomCode}`,
        name,
        nik && `NIK ${nik}`,
        originCity && `asal ${originCity}`,
        phone,
        movedInOn && `masuk ${shortDateText(movedInOn)}`,
      ]),
    ),
  ]
}

/** The list was handed over: notes today as the day on which these people were reported. */
export function markRtReported(store: StoreService, customerIds: readonly string[]) {
  const { db } = store
  // Asked before the transaction begins, so a refused call writes nothing.
  store.requirePermission('customers.manage')
  // The dates and the audit entry are stored together or not at all.
  db.transaction(() => {
    const reported = { rt_reported_at: businessToday(db) }
    for (const customerId of customerIds) {
      // A tenant may have no profile yet. Then there is no row to change, and one is written with
      // the date in it.
      const profile = tenantProfile(db, customerId)
      if (profile) changeRow(db, 'kos_tenant_profiles', profile, reported)
      else writeProfile(db, customerId, reported)
    }
    const after = { count: customerIds.length }
    writeAudit(store, 'KOS_RT_REPORTED', 'kos_tenant_profiles', null, after)
  })
}
