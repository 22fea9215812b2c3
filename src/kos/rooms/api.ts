import type { AppContext } from '../../store/app-context'
import { addRooms, addRoomsChoices, type NewRooms } from './add-rooms'
import { bulkUpdateUnits, typeChoices } from './bulk-change'
import { roomBoard } from './room-board'
import { roomDetail } from './room-detail'
import { type HandSetStatus, setUnitStatus } from './room-status'
import { deleteUnit, type RoomInput, roomForm, saveUnit } from './save-room'

export const roomsApi = (app: AppContext) => ({
  board: () => roomBoard(app.store()),
  typeChoices: () => typeChoices(app.store().db),
  changeType: (ids: string[], typeId: string) => bulkUpdateUnits(app.store(), ids, typeId),
  addChoices: () => addRoomsChoices(app.store()),
  add: (rooms: NewRooms) => addRooms(app.store(), rooms),
  detail: (id: string) => roomDetail(app.store(), id),
  setStatus: (id: string, status: HandSetStatus | null) => setUnitStatus(app.store(), id, status),
  form: (id: string) => roomForm(app.store(), id),
  save: (id: string, input: RoomInput) => saveUnit(app.store(), id, input),
  remove: (id: string) => deleteUnit(app.store(), id),
})
