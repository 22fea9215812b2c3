import EditOutlined from '@mui/icons-material/EditOutlined'
import { Box, Button, Card, IconButton, Typography } from '@mui/material'
import { Link, useParams } from 'react-router'
import { useAction, useCore } from '../../../ui/core'
import { Loaded } from '../../../ui/Loaded'
import { Page } from '../../../ui/Page'
import { KeyValueRow, PaddedSectionTitle } from '../../../ui/rows'
import type { RoomDetail } from '../room-detail'
import { roomToneOf } from './room-tone'

export function Component() {
  const { id = '' } = useParams()
  const room = useCore((core) => core.rooms.detail, id)
  return (
    <Page
      title={room.data ? `Kamar ${room.data.code}` : 'Kamar'}
      actions={
        room.data?.canEdit && (
          <IconButton component={Link} to="ubah" aria-label="Ubah kamar" data-testid="room-edit">
            <EditOutlined />
          </IconButton>
        )
      }
    >
      <Loaded from={room}>{(loaded) => <Room id={id} room={loaded} />}</Loaded>
    </Page>
  )
}

function Room({ id, room }: { id: string; room: RoomDetail }) {
  const setStatus = useAction((core) => core.rooms.setStatus)
  const { icon: StatusIcon, paint } = roomToneOf(room.tone)
  return (
    <>
      <Card
        data-testid="room-status"
        sx={[{ display: 'flex', alignItems: 'center', gap: 2, p: 2 }, ...[paint].flat()]}
      >
        <StatusIcon />
        <Box>
          <Typography sx={{ fontWeight: 700 }}>{room.statusText}</Typography>
          {room.subtitle && <Typography variant="body2">{room.subtitle}</Typography>}
        </Box>
      </Card>
      {room.canSetRepair && (
        <Button
          variant="outlined"
          disabled={setStatus.busy}
          onClick={() => setStatus.run(id, room.isInRepair ? null : 'PERBAIKAN')}
          data-testid="room-repair"
          sx={{ mt: 2 }}
        >
          {room.isInRepair ? 'Selesai perbaikan' : 'Sedang perbaikan'}
        </Button>
      )}

      <PaddedSectionTitle>Isi kamar</PaddedSectionTitle>
      <Typography data-testid="room-features">{room.description}</Typography>

      {room.prices.length > 0 && (
        <>
          <PaddedSectionTitle>Harga</PaddedSectionTitle>
          {room.prices.map(({ label, price }) => (
            <KeyValueRow key={label} label={label} value={price} />
          ))}
        </>
      )}
    </>
  )
}
