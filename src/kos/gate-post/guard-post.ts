/*
 * Puts together all that the guard post shows, from the local data and the session. Whether the
 * book is on and whether this person may work there is settled first; the menu, the refusal and
 * the post itself follow from that, so who may not work gets a reason in place of the data. For
 * those who may, a single presence summary feeds the tenants, the totals of the day, the vehicles
 * and the closing warning, which therefore agree with each other.
 */
import { appClock } from '../../db/clock'
import type { LocalDb } from '../../db/local-db'
import { businessZone } from '../../store/business-zone'
import type { StoreService } from '../../store/store-service'
import { canOperateGate } from '../gate/gate-rights'
import { gateGuestsInside } from '../gate/gate-visitors'
import {
  type GatePresenceSummary,
  gatePresenceSummary,
  gatePresenceText,
  isOut,
} from '../gate/presence-summary'
import { canSeeGateReport } from '../gate-log/gate-history'
import { canPrintStickers } from '../gate-stickers/sticker-rights'
import { listGuardTasks } from '../guardians/guard-tasks'
import { isNotificationPromptDue } from '../notifications/notification-prompt'
import {
  gatePostLocationId,
  isGateEnabled,
  isGateGuestsEnabled,
  kosGateText,
  readGateDevice,
} from '../settings/gate-config'
import { kosDisplayName } from '../settings/kos-display-name'
import { listActiveLocations } from '../settings/kos-settings'
import { gateDutySummary, gateHandoverText, readGateDuty } from './gate-duty'
import {
  gateClockWarningText,
  gateCloseWarning,
  gateCloseWarningNames,
  gateCloseWarningText,
} from './gate-warnings'
import type { PostTenant } from './presence-list'

/**
 * Taken from the function itself, so the screens are checked against what it really returns.
 */
export type GuardPostView = ReturnType<typeof guardPostView>

/** All that the guard post shows, in one answer: it is asked for after each tap. */
export function guardPostView(store: StoreService) {
  const { db, session } = store
  const locationId = gatePostLocationId(db)
  const isOn = isGateEnabled(db, locationId)
  const mayWork = canOperateGate(store, locationId)
  // Includes the right to work, so without it neither the menu entry nor the guests themselves are
  // given out.
  const hasGuests = mayWork && isGateGuestsEnabled(db, locationId)
  return {
    title: `${placeName(db, locationId)} · ${readGateDevice(db).postName}`,
    dutyText: `Jaga: ${readGateDuty(db)?.name ?? session.name}`,
    menu: postMenu(store, { isOn, mayWork, hasGuests }),
    /** Why nobody can be recorded here. */
    refusal: mayWork ? undefined : refusalText(isOn),
    canTurnOn: !isOn && store.hasPermission('settings.manage'),
    post: mayWork ? openPost(store, locationId, hasGuests) : undefined,
  }
}

interface PostState {
  isOn: boolean
  mayWork: boolean
  hasGuests: boolean
}

function postMenu(store: StoreService, { isOn, mayWork, hasGuests }: PostState) {
  // Printing and the report hang on rights of their own, not on mayWork: somebody who may not keep
  // the gate can still find these two in the menu, as long as the book is on.
  const mayPrint = isOn && canPrintStickers(store)
  const seesReport = isOn && canSeeGateReport(store)
  const report = '/laporan/buku-keluar-masuk'
  const pages = [
    { key: 'log', label: 'Riwayat hari ini', path: '/pos-jaga/riwayat', shown: mayWork },
    { key: 'late', label: kosGateText('late'), path: '/pos-jaga/terlewat', shown: mayWork },
    { key: 'tasks', label: kosGateText('tasks'), path: '/pos-jaga/tugas', shown: mayWork },
    { key: 'guests', label: kosGateText('guests'), path: '/pos-jaga/tamu', shown: hasGuests },
    {
      key: 'stickers',
      label: kosGateText('stickerPrint'),
      path: '/stiker-kendaraan',
      shown: mayPrint,
    },
    { key: 'report', label: kosGateText('reportTitle'), path: report, shown: seesReport },
  ]
  // The order above is the order of the menu; entries that are not shown drop out and leave no
  // gap.
  return pages.filter(({ shown }) => shown)
}

function placeName(db: LocalDb, locationId: string) {
  const active = listActiveLocations(db)
  // A building is named only where there are several active ones to tell apart. With a single one,
  // or when this location is not among the active, the name of the kos stands in the title.
  const building = active.length > 1 && active.find(({ id }) => id === locationId)
  return building ? building.name : kosDisplayName(db)
}

/**
 * The two reasons need different people to act: a missing right is given by the owner, while a
 * book that is off has to be turned on in the settings.
 */
const refusalText = (isOn: boolean) =>
  isOn
    ? 'Izin Pos jaga belum dinyalakan untuk Anda. Minta Pemilik menyalakannya di Jabatan petugas.'
    : 'Buku Keluar Masuk belum dinyalakan di gedung ini.'

function openPost(store: StoreService, locationId: string, hasGuests: boolean) {
  const { db } = store
  const summary = gatePresenceSummary(store, locationId)
  // undefined and an empty list differ: without guest keeping guestsText is undefined and its
  // button goes away, while with nobody inside the button stays with its plain label.
  const guests = hasGuests ? gateGuestsInside(store, locationId) : undefined
  // Gets the same summary as the list below, so the people it warns of are also shown as outside
  // there.
  const closing = gateCloseWarning(db, locationId, summary)
  const { inside, outside, today } = summary
  return {
    acceptText: acceptText(store, locationId),
    clockWarning: gateClockWarningText(db),
    tasks: listGuardTasks(store, { hours: 1, locationId }),
    closing: closing && {
      text: gateCloseWarningText(closing),
      names: gateCloseWarningNames(closing),
    },
    offersNotifications: isNotificationPromptDue(store),
    /** Visitors who seem to stay the night. */
    lateGuests: guests?.filter(({ needsStay }) => needsStay) ?? [],
    tenants: postTenants(db, summary),
    inside,
    outside,
    todayText:
      today.keluar + today.masuk > 0
        ? `Hari ini ${today.keluar} keluar · ${today.masuk} masuk`
        : kosGateText('empty'),
    vehiclesText: vehiclesText(summary),
    guestsText:
      guests &&
      (guests.length > 0
        ? `${kosGateText('guestsInside')} ${guests.length}`
        : kosGateText('guests')),
  }
}

/** For whoever has not taken the duty on this phone. */
function acceptText(store: StoreService, locationId: string) {
  // Who holds the duty already has nothing to accept. As it is compared with the person signed in,
  // a second guard on the same phone gets the offer.
  if (readGateDuty(store.db)?.userId === store.session.userId) return undefined
  // There is no handover text when nobody had the duty or their name is not known any more; the
  // guard can then still begin.
  return gateHandoverText(gateDutySummary(store, locationId)) ?? 'Mulai jaga di HP ini'
}

function postTenants(db: LocalDb, { tenants, people }: GatePresenceSummary): PostTenant[] {
  // Zone and time are read once for the whole list, so that words such as "kemarin" mean the same
  // day for every tenant.
  const zone = businessZone(db)
  const now = appClock()
  return tenants.map(({ occupantId, displayName, unitCode, floor }) => {
    // undefined for a tenant who was never recorded. They still stand in the list, with since
    // null.
    const presence = people.get(occupantId)
    return {
      occupantId,
      name: displayName,
      unitCode,
      floor,
      isOut: isOut(presence),
      since: presence?.since ?? null,
      presenceText: gatePresenceText(presence, zone, now),
    }
  })
}

/**
 * A new kind of vehicle needs its label here; the type does not ask for it.
 */
const kindLabels: Record<string, string> = {
  MOTOR: 'Motor',
  MOBIL: 'Mobil',
  SEPEDA: 'Sepeda',
  LAIN: 'Kendaraan lain',
}

function vehiclesText({ vehicleKinds }: GatePresenceSummary) {
  // Without vehicles the whole line is left out instead of saying 0 of 0.
  if (vehicleKinds.length === 0) return undefined
  // One piece for each kind: 3 of 5 motorbikes and 1 of 1 cars give "Motor di dalam 3 dari 5 ·
  // Mobil di dalam 1 dari 1".
  const counts = vehicleKinds.map(
    ({ kind, inside, total }) => `${kindLabels[kind]} di dalam ${inside} dari ${total}`,
  )
  return `${counts.join(' · ')} (menurut Buku Keluar Masuk)`
}
