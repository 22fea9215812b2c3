export { RoomBoardPart as Component } from '../../rooms/screens/RoomBoardScreen'
