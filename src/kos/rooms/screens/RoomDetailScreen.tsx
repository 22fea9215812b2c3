/*
 * Shows one room: its status, current lease, possible actions, features, prices, meters, bills and
 * earlier leases. The route gives the id, the core gives the room's detail, and the inner
 * components only lay out what that detail holds. Which buttons appear is decided by flags in the
 * detail, so the rules for them don't live here. Apart from the repair button, the room's own
 * actions are links to other screens that get the id in the address.
 */
import DescriptionOutlined from '@mui/icons-material/DescriptionOutlined'
import EditOutlined from '@mui/icons-material/EditOutlined'
import History from '@mui/icons-material/History'
import { Box, Button, Card, IconButton, List, Stack, Typography } from '@mui/material'
import { Link, useParams } from 'react-router'
import { useAction, useCore } from '../../../ui/core'
import { ListRow } from '../../../ui/ListRow'
import { Loaded } from '../../../ui/Loaded'
import { Page } from '../../../ui/Page'
import { KeyValueRow, PaddedSectionTitle } from '../../../ui/rows'
import { BillsSection } from '../../billing/screens/BillsSection'
import { RoomMeterCard } from '../../meters/screens/RoomMeterCard'
import type { RoomDetail } from '../room-detail'
import { roomToneOf } from './room-tone'

/**
 * The frame is drawn before the room is there, so the title starts as plain Kamar and the edit
 * button waits for canEdit. The button's link is relative and leads to ubah below this room's own
 * address.
 */
export function Component() {
  // The fallback only satisfies the type, as a route parameter may be undefined. The route is
  // expected to supply the id.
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

/**
 * Runs only with a loaded room, so it needs no checks for missing data. Sections without content
 * are left out with their titles, as with prices and earlier leases, while features and meters
 * always have their place. The payment button depends on payableBillId, which also names the bill
 * that the link opens.
 */
function Room({ id, room }: { id: string; room: RoomDetail }) {
  // The paint may be one style or a list of them. Wrapping and flattening it handles both, so that
  // it can be spread into the card's sx after the layout styles.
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
      {room.lease && (
        <Card sx={{ mt: 1 }}>
          <ListRow
            inItem
            icon={DescriptionOutlined}
            title={room.lease.title}
            details={room.lease.details}
            to={`/kontrak/${room.lease.id}`}
            testId="room-lease"
          />
        </Card>
      )}
      <RoomActions id={id} room={room} />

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

      <PaddedSectionTitle>Listrik & air</PaddedSectionTitle>
      <RoomMeterCard unitId={id} />
      <BillsSection
        bills={room.bills}
        trailing={
          room.payableBillId && (
            <Button
              component={Link}
              to={`/tagihan/${room.payableBillId}/bayar`}
              data-testid="room-pay"
            >
              Terima bayar
            </Button>
          )
        }
      />

      {room.earlierLeases.length > 0 && (
        <>
          <PaddedSectionTitle>Riwayat kontrak</PaddedSectionTitle>
          <Card>
            <List disablePadding>
              {room.earlierLeases.map((lease) => (
                <ListRow
                  key={lease.id}
                  icon={History}
                  title={lease.title}
                  details={lease.details}
                  to={`/kontrak/${lease.id}`}
                />
              ))}
            </List>
          </Card>
        </>
      )}
    </>
  )
}

/**
 * The flags are independent of each other, so several buttons can show at once. Booking and
 * letting pass the room's id as kamar, whereas converting passes the id of the current lease as
 * pesanan. That last link needs room.lease to be present whenever canConvert is set, or the
 * address would contain the word undefined.
 */
function RoomActions({ id, room }: { id: string; room: RoomDetail }) {
  // One button works both ways: it sends PERBAIKAN to start a repair and null to end it, going by
  // isInRepair. It is disabled while the call runs, so a second tap can't send the status again.
  const setStatus = useAction((core) => core.rooms.setStatus)
  return (
    <Stack direction="row" useFlexGap spacing={1} sx={{ flexWrap: 'wrap', mt: 2 }}>
      {room.canBook && (
        <Button
          component={Link}
          to={`/kontrak/pesan?kamar=${id}`}
          variant="outlined"
          data-testid="room-book"
        >
          Tanda jadi
        </Button>
      )}
      {room.canLet && (
        <Button
          component={Link}
          to={`/kontrak/baru?kamar=${id}`}
          variant="contained"
          data-testid="room-new-lease"
        >
          Penghuni baru
        </Button>
      )}
      {room.canConvert && (
        <Button
          component={Link}
          to={`/kontrak/baru?pesanan=${room.lease?.id}`}
          variant="contained"
          data-testid="room-convert"
        >
          Jadikan kontrak
        </Button>
      )}
      {room.canSetRepair && (
        <Button
          variant="outlined"
          disabled={setStatus.busy}
          onClick={() => setStatus.run(id, room.isInRepair ? null : 'PERBAIKAN')}
          data-testid="room-repair"
        >
          {room.isInRepair ? 'Selesai perbaikan' : 'Sedang perbaikan'}
        </Button>
      )}
    </Stack>
  )
}
