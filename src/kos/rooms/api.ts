/*
 * Gathers the room functions under the names that callers use, as in core.rooms.board(); signedIn
 * supplies the store that they take first, so callers pass only the remaining arguments.
 */
import { signedIn } from '../../store/calls'
import { addRooms, addRoomsChoices } from './add-rooms'
import { bulkUpdateUnits, typeChoices } from './bulk-change'
import { roomBoard } from './room-board'
import { roomDetail } from './room-detail'
import { setUnitStatus } from './room-status'
import { roomTimeline } from './room-timeline'
import { deleteUnit, roomForm, saveUnit } from './save-room'
import { roomCard } from './vacant-room-text'

export const roomsApi = signedIn({
  board: roomBoard,
  typeChoices,
  changeType: bulkUpdateUnits,
  addChoices: addRoomsChoices,
  add: addRooms,
  detail: roomDetail,
  card: roomCard,
  timeline: roomTimeline,
  setStatus: setUnitStatus,
  form: roomForm,
  save: saveUnit,
  remove: deleteUnit,
})
