/*
 * Lets the guard pick the room a guest belongs to, from a sheet over the current screen. It keeps
 * no state: the caller opens it by mounting it and closes it in `onClose`. Picking a row navigates
 * to the guest page of that room's lease.
 */
import MeetingRoomOutlined from '@mui/icons-material/MeetingRoomOutlined'
import { List } from '@mui/material'
import { BottomSheet } from '../../../ui/BottomSheet'
import { useCore } from '../../../ui/core'
import { ListRow } from '../../../ui/ListRow'
import { EmptyMessage, Loaded } from '../../../ui/Loaded'

/** Asks whose guest it is. */
export function GuestRoomSheet({ onClose }: { onClose: () => void }) {
  // Every row comes from a room with a lease, so `leaseId` can go straight into the link.
  const rooms = useCore((core) => core.guardHome.roomsForGuests)
  const title = 'Tamu untuk kamar'
  return (
    <BottomSheet title={title} onClose={onClose}>
      <Loaded from={rooms}>
        {(inhabited) =>
          inhabited.length === 0 ? (
            <EmptyMessage>Belum ada kamar yang terisi</EmptyMessage>
          ) : (
            <List sx={{ pb: 2, overflowY: 'auto' }}>
              {inhabited.map(({ unitId, leaseId, title, details }) => (
                <ListRow
                  key={unitId}
                  icon={MeetingRoomOutlined}
                  title={title}
                  details={details}
                  to={`/kontrak/${leaseId}/tamu`}
                  testId={`guest-room-${unitId}`}
                />
              ))}
            </List>
          )
        }
      </Loaded>
    </BottomSheet>
  )
}
