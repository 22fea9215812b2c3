import { signedIn } from '../../store/calls'
import { addRooms, addRoomsChoices } from './add-rooms'
import { bulkUpdateUnits, typeChoices } from './bulk-change'
import { roomBoard } from './room-board'
import { roomDetail } from './room-detail'
import { setUnitStatus } from './room-status'
import { deleteUnit, roomForm, saveUnit } from './save-room'

export const roomsApi = signedIn({
  board: roomBoard,
  typeChoices,
  changeType: bulkUpdateUnits,
  addChoices: addRoomsChoices,
  add: addRooms,
  detail: roomDetail,
  setStatus: setUnitStatus,
  form: roomForm,
  save: saveUnit,
  remove: deleteUnit,
})
