import MeetingRoomOutlined from '@mui/icons-material/MeetingRoomOutlined'
import { Drawer, List } from '@mui/material'
import { useBackToClose } from '../../../ui/back-to-close'
import { useCore } from '../../../ui/core'
import { ListRow } from '../../../ui/ListRow'
import { EmptyMessage, Loaded } from '../../../ui/Loaded'
import { ListSectionHeading } from '../../../ui/rows'

/** Asks whose guest it is. */
export function GuestRoomSheet({ onClose }: { onClose: () => void }) {
  const rooms = useCore((core) => core.guardHome.roomsForGuests)
  useBackToClose(true, onClose)
  const title = 'Tamu untuk kamar'
  return (
    <Drawer
      anchor="bottom"
      open
      onClose={onClose}
      slotProps={{
        paper: { 'aria-label': title, sx: { maxHeight: '85dvh', maxWidth: 720, mx: 'auto' } },
      }}
    >
      <ListSectionHeading>{title}</ListSectionHeading>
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
    </Drawer>
  )
}
