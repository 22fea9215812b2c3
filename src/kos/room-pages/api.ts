/*
 * Gathers the room functions of several modules under short names and passes them through signedIn
 * as one object. Screens and tests call them by these keys, as in core.rooms.changeType, which
 * runs bulkUpdateUnits, so renaming a key breaks its callers.
 */
import { signedIn } from '../../store/calls'
import { addRooms, addRoomsChoices } from '../rooms/add-rooms'
import { bulkUpdateUnits, typeChoices } from '../rooms/bulk-change'
import { roomBoard } from '../rooms/room-board'
import { setUnitStatus } from '../rooms/room-status'
import { roomTimeline } from '../rooms/room-timeline'
import { deleteUnit, roomForm, saveUnit } from '../rooms/save-room'
import { roomCard } from '../vacancy/vacant-room-text'
import { roomDetail } from './room-detail'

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
