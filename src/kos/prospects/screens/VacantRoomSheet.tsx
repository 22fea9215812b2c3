/*
 * Lets the user pick one vacant room from a bottom sheet and gives its id to onPick. It does not
 * close itself after a pick: what happens then is up to the caller, which in the booking step
 * moves to another page.
 */
import { List } from '@mui/material'
import { BottomSheet } from '../../../ui/BottomSheet'
import { useCore } from '../../../ui/core'
import { ListRow } from '../../../ui/ListRow'
import { EmptyMessage, Loaded } from '../../../ui/Loaded'

interface VacantRoomSheetProps {
  /**
   * With it, a row reads like "Standar · Kosong", with a dash for a room without a type; without
   * it, only the type is shown.
   */
  title: string
  /** For somebody who wants to move in now. */
  withStatus?: boolean
  onPick: (unitId: string) => void
  onClose: () => void
}

/** Asks for a room that is empty, or soon will be. */
export function VacantRoomSheet({ title, withStatus, onPick, onClose }: VacantRoomSheetProps) {
  // No wanted room is passed along here, unlike in the prospect's form, which keeps that room
  // among its choices even when it is taken.
  const rooms = useCore((core) => core.prospects.vacantRooms)
  return (
    <BottomSheet title={title} onClose={onClose}>
      <Loaded from={rooms}>
        {(vacant) =>
          vacant.length === 0 ? (
            <EmptyMessage>Tidak ada kamar kosong.</EmptyMessage>
          ) : (
            <List sx={{ pb: 2 }}>
              {vacant.map(({ id, name, typeName, status }) => (
                <ListRow
                  key={id}
                  title={`Kamar ${name}`}
                  details={withStatus ? `${typeName || '-'} · ${status}` : typeName}
                  onClick={() => onPick(id)}
                  trailing={null}
                  testId={`vacant-${id}`}
                />
              ))}
            </List>
          )
        }
      </Loaded>
    </BottomSheet>
  )
}
