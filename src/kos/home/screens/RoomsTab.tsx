export { RoomBoardPart as Component } from '../../room-pages/screens/RoomBoardScreen'
