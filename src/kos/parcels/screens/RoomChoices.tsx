/*
 * The rooms of the board are offered as one flat list, and a tap hands the room's id to the
 * caller, which decides what to do with it.
 */
import { List } from '@mui/material'
import { useCore } from '../../../ui/core'
import { ListRow } from '../../../ui/ListRow'
import { Loaded } from '../../../ui/Loaded'

interface RoomChoicesProps {
  /** Before the code: "Untuk kamar" */
  label: string
  onPick: (unitId: string) => void
}

/** Every room of the house, in the order of its board. */
export function RoomChoices({ label, onPick }: RoomChoicesProps) {
  // Only the first filter of the board is read, its floors laid end to end. It must therefore be
  // there and hold all the rooms.
  const board = useCore((core) => core.rooms.board)
  return (
    <Loaded from={board}>
      {({ filters }) => (
        <List sx={{ pb: 2, overflowY: 'auto' }}>
          {filters[0]!.floors
            .flatMap(({ tiles }) => tiles)
            .map(({ id, code, buildingName }) => (
              <ListRow
                key={id}
                title={`${label} ${code}`}
                details={buildingName}
                onClick={() => onPick(id)}
                trailing={null}
                testId={`package-room-${code}`}
              />
            ))}
        </List>
      )}
    </Loaded>
  )
}
