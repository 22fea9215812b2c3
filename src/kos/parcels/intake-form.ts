/*
 * Gives the screen for a new parcel its choices and books what was filled in. The choices depend
 * on the store: rooms come from the room board, and the COD modes shrink with the settings and the
 * rights of whoever is signed in. Booking goes through receivePackage and then reads the stored
 * parcel back, so the returned sentence rests on what was really written.
 */
import { asOptions, moduleCatalog } from '../../catalog/module-catalog'
import type { StoreService } from '../../store/store-service'
import { loadSyncSettings } from '../../store/sync-settings'
import { listRoomBoard } from '../rooms/room-listing'
import { mayReceivePackages } from '../staff-jobs/staff-jobs'
import { codModesFor, type PackageIntake, receivePackage } from './intake'
import { loadPackage } from './parcel-records'
import { packageOwnerUnknown } from './parcel-texts'
import { currentOccupants, isOnlySearch } from './recipients'

const { packageKinds, couriers } = moduleCatalog.kos

export type IntakeForm = ReturnType<typeof intakeForm>

export const intakeForm = (store: StoreService) => ({
  canReceive: mayReceivePackages(store),
  kinds: asOptions(packageKinds),
  couriers: couriers.map((name) => ({ value: name, label: name })),
  rooms: roomChoices(store),
  codModes: asOptions(codModesFor(store)),
})

function roomChoices(store: StoreService) {
  const rows = listRoomBoard(store)
  // Rooms in a single location are labelled with the bare code; from two locations on the building
  // name follows it, unless that name is empty.
  const severalBuildings = new Set(rows.map(({ unit }) => unit.location_id)).size > 1
  return rows.map(({ unit: { id, code }, buildingName }) => ({
    value: id,
    label: severalBuildings && buildingName ? `${code} · ${buildingName}` : code,
  }))
}

/** A few letters are enough to pick a tenant; they are not what stands on the parcel. */
function writtenName({ db }: StoreService, { customerId, recipientName }: PackageIntake) {
  // Several rows may match the picked customerId; one whose search fits is enough to blank the
  // name.
  const picked = currentOccupants(db).filter((occupant) => occupant.customerId === customerId)
  return picked.some((occupant) => isOnlySearch(occupant, recipientName)) ? '' : recipientName
}

/** With the text that says what was written down, and whether the tenant hears of it. */
export async function takeInPackage(
  store: StoreService,
  intake: PackageIntake,
  photo?: Uint8Array | null,
) {
  const id = await receivePackage(
    store,
    { ...intake, recipientName: writtenName(store, intake) },
    photo,
  )
  const parcel = loadPackage(store, id)
  const isOnline = loadSyncSettings(store.db).enabled
  // An unknown owner comes first: then there is nobody to tell, even when sync is on.
  const news = packageOwnerUnknown(parcel)
    ? ' Belum tahu pemiliknya.'
    : isOnline
      ? ' Penghuni dikabari lewat tautan.'
      : ''
  return { id, text: `${parcel.row.number} tercatat.${news}` }
}
