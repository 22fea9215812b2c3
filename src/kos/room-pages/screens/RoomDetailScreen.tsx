/*
 * Shows one room, read by the id in the address. Component asks the core for the detail, and once
 * Loaded has it, Room lays it out from top to bottom. Texts such as the status, description and
 * house rules arrive ready to print, so the parts here mostly decide what appears and what is left
 * out. CurrentLease, Prices and EarlierLeases each take the whole RoomDetail and pick their own
 * fields from it. Nothing is kept in local state.
 */
import DescriptionOutlined from '@mui/icons-material/DescriptionOutlined'
import EditOutlined from '@mui/icons-material/EditOutlined'
import History from '@mui/icons-material/History'
import WarningAmberOutlined from '@mui/icons-material/WarningAmberOutlined'
import { Alert, Card, IconButton, List, ListItemIcon, Typography } from '@mui/material'
import { Link, useParams } from 'react-router'
import { useCore } from '../../../ui/core'
import { ListRow } from '../../../ui/ListRow'
import { Loaded } from '../../../ui/Loaded'
import { Page } from '../../../ui/Page'
import { KeyValueRow, PaddedSectionTitle } from '../../../ui/rows'
import { BillsSection } from '../../billing/screens/BillsSection'
import { PayBillButton } from '../../billing/screens/PayBillButton'
import { RoomMeterCard } from '../../meters/screens/RoomMeterCard'
import type { RoomDetail } from '../room-detail'
import { RoomActions } from './RoomActions'
import { StatusCard } from './StatusCard'

/**
 * The title and the edit button stand outside Loaded, so they must cope with missing data: until
 * it arrives the title is plain "Kamar" and there is no button. The link "ubah" is relative and
 * leads to the form below this room's own address.
 */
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

/**
 * The same payableBillId goes to two places. StatusCard shows its button only while the tone is
 * TELAT; the bills section is handed one whatever the tone.
 */
function Room({ id, room }: { id: string; room: RoomDetail }) {
  return (
    <>
      <StatusCard
        tone={room.tone}
        title={room.statusText}
        details={room.subtitle}
        payableBillId={room.payableBillId}
        testId="room-status"
      />
      <CurrentLease room={room} />
      <RoomActions id={id} room={room} />

      <PaddedSectionTitle>Isi kamar</PaddedSectionTitle>
      <Typography data-testid="room-features">{room.description}</Typography>
      {room.isDamaged && (
        <Alert severity="warning" sx={{ mt: 1 }}>
          Sebagian data kamar ini rusak dan tidak dipakai. Buka Ubah kamar, periksa isinya, lalu
          simpan.
        </Alert>
      )}

      <Prices room={room} />

      <PaddedSectionTitle>Listrik & air</PaddedSectionTitle>
      <RoomMeterCard unitId={id} room={room.meters} />

      <BillsSection
        bills={room.bills}
        trailing={<PayBillButton billId={room.payableBillId} testId="room-pay" />}
      />

      <PaddedSectionTitle>Aturan</PaddedSectionTitle>
      <Typography data-testid="room-rules">{room.houseRules}</Typography>

      <EarlierLeases room={room} />
    </>
  )
}

/**
 * A lost lease is tested first, so its warning wins even if a lease is present too.
 */
function CurrentLease({ room: { lease, isLeaseLost, leavingRisk } }: { room: RoomDetail }) {
  if (isLeaseLost) {
    return (
      <Alert severity="warning" sx={{ mt: 1 }}>
        Kontrak kamar ini tidak ada di HP ini. Mungkin sudah dihapus di HP lain.
      </Alert>
    )
  }
  // Without a lease the whole card is missing, and leavingRisk with it, since that row lies inside
  // the card. An empty risk text leaves just the lease row.
  return (
    lease && (
      <Card sx={{ mt: 1 }}>
        <ListRow
          inItem
          icon={DescriptionOutlined}
          title={lease.title}
          details={lease.details}
          to={`/kontrak/${lease.id}`}
          testId="room-lease"
        />
        {leavingRisk && (
          <ListRow
            inItem
            leading={
              <ListItemIcon>
                <WarningAmberOutlined color="error" />
              </ListItemIcon>
            }
            title="Risiko pindah"
            details={leavingRisk}
            testId="room-risk"
          />
        )}
      </Card>
    )
  )
}

function Prices({ room: { prices, pricesNote } }: { room: RoomDetail }) {
  // A note alone is enough to keep the section: with no prices but a pricesNote, the heading and
  // the warning still show. Labels serve as keys, so they have to differ within one room.
  if (prices.length === 0 && !pricesNote) return null
  return (
    <>
      <PaddedSectionTitle>Harga</PaddedSectionTitle>
      {prices.map(({ label, price }) => (
        <KeyValueRow key={label} label={label} value={price} />
      ))}
      {pricesNote && <Alert severity="warning">{pricesNote}</Alert>}
    </>
  )
}

function EarlierLeases({ room: { earlierLeases } }: { room: RoomDetail }) {
  // Leaves out the heading too, so that a room without earlier leases does not end in an empty
  // card.
  if (earlierLeases.length === 0) return null
  return (
    <>
      <PaddedSectionTitle>Riwayat kontrak</PaddedSectionTitle>
      <Card>
        <List disablePadding>
          {earlierLeases.map((lease) => (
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
  )
}
