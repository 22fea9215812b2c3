import { Drawer, List, Typography } from '@mui/material'
import { useBackToClose } from '../../../ui/back-to-close'
import { useCore } from '../../../ui/core'
import { ListRow } from '../../../ui/ListRow'
import { EmptyMessage, Loaded } from '../../../ui/Loaded'

interface VacantRoomSheetProps {
  title: string
  /** For somebody who wants to move in now. */
  withStatus?: boolean
  onPick: (unitId: string) => void
  onClose: () => void
}

/** Asks for a room that is empty, or soon will be. */
export function VacantRoomSheet({ title, withStatus, onPick, onClose }: VacantRoomSheetProps) {
  const rooms = useCore((core) => core.prospects.vacantRooms)
  useBackToClose(true, onClose)
  return (
    <Drawer
      anchor="bottom"
      open
      onClose={onClose}
      slotProps={{ paper: { 'aria-label': title, sx: { maxHeight: '85dvh' } } }}
    >
      <Typography variant="h6" component="h2" sx={{ px: 2, pt: 2 }}>
        {title}
      </Typography>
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
    </Drawer>
  )
}
