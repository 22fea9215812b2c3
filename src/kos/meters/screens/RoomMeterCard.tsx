/*
 * Lists a room's ways of paying, its prepaid meter if it has one, its other meters and a link to
 * change the way. What a person may do is decided by flags in the loaded room: canOperate opens
 * the meter rows and the recording of token left, canRemind shows the reminder, and leaseToChange
 * both shows the link and names the lease in it. The prepaid card keeps the only local state,
 * whether its dialog is open.
 */
import EditOutlined from '@mui/icons-material/EditOutlined'
import ElectricMeterOutlined from '@mui/icons-material/ElectricMeterOutlined'
import SwapHoriz from '@mui/icons-material/SwapHoriz'
import WaterDropOutlined from '@mui/icons-material/WaterDropOutlined'
import { Button, Card, Typography } from '@mui/material'
import { useState } from 'react'
import { Link } from 'react-router'
import { useAction } from '../../../ui/core'
import { ListRow } from '../../../ui/ListRow'
import { KeyValueRow } from '../../../ui/rows'
import { showSnack } from '../../../ui/snackbar'
import { openWhatsAppChat } from '../../../ui/whatsapp-chat'
import type { RoomMeters } from '../room-meters'
import { remindToken } from './remind-token'
import { TokenLeftDialog } from './TokenLeftDialog'

/** How a room pays for electricity and water, with its meters. */
export function RoomMeterCard({ unitId, room }: { unitId: string; room: RoomMeters }) {
  // The token row and the link appear only where their data is present, so a room without a
  // prepaid meter or a lease to change simply has fewer rows.
  return (
    <>
      {room.ways.map(({ label, text }) => (
        <KeyValueRow key={label} label={label} value={text} />
      ))}
      {room.token && <MeterCardRow unitId={unitId} room={room} token={room.token} />}
      <MeterRows unitId={unitId} meters={room.meters} canOperate={room.canOperate} />
      {room.leaseToChange && (
        <Button
          component={Link}
          to={`/kontrak/${room.leaseToChange}/ganti-cara`}
          startIcon={<SwapHoriz />}
          data-testid="room-way-change"
          sx={{ mt: 1 }}
        >
          Ganti cara listrik / air
        </Button>
      )}
    </>
  )
}

interface MeterRowsProps {
  unitId: string
  meters: RoomMeters['meters']
  /**
   * Without it the rows still show the last values but lead nowhere, as they get no link.
   */
  canOperate: boolean
}

/** What each meter showed last; a tap reads it anew. */
export const MeterRows = ({ unitId, meters, canOperate }: MeterRowsProps) =>
  meters.map(({ meter, title, details }) => (
    <Card key={meter} sx={{ mt: 1 }}>
      <ListRow
        inItem
        icon={meter === 'AIR' ? WaterDropOutlined : ElectricMeterOutlined}
        title={title}
        details={details}
        to={canOperate ? `/kamar/${unitId}/meteran/${meter}` : undefined}
        trailing={<EditOutlined color="action" />}
        testId={`room-meter-${meter}`}
      />
    </Card>
  ))

interface MeterCardRowProps {
  unitId: string
  room: RoomMeters
  /**
   * Passed apart from the room because the parent has already ruled out null, which spares the row
   * a second test.
   */
  token: NonNullable<RoomMeters['token']>
}

/** A prepaid meter: what is needed to top it up. */
function MeterCardRow({ unitId, room, token: { meterNo, leftText } }: MeterCardRowProps) {
  // The dialog is mounted only while this is true, so closing it drops what was typed and opening
  // it starts afresh.
  const [isRecording, setRecording] = useState(false)
  // Reached only with a meter number, since the button isn't drawn when meterNo is empty.
  const copy = () => {
    void navigator.clipboard.writeText(meterNo)
    showSnack('Nomor meter disalin')
  }
  // The chat opener is handed in, so remindToken itself doesn't depend on how a chat is opened.
  // While it runs the button is disabled, which keeps a second tap from starting another reminder.
  const remind = useAction((core) => () => remindToken(core, unitId, openWhatsAppChat))
  return (
    <Card sx={{ p: 2, mt: 1 }} data-testid="room-token">
      <Typography variant="caption" color="textSecondary">
        Nomor meter / ID pelanggan PLN
      </Typography>
      <Typography
        data-testid="token-no"
        sx={{ fontWeight: 700, fontVariantNumeric: 'tabular-nums', overflowWrap: 'anywhere' }}
      >
        {meterNo || 'Belum diisi'}
        {meterNo && (
          <Button onClick={copy} data-testid="token-copy" sx={{ ml: 1 }}>
            Salin
          </Button>
        )}
      </Typography>
      <Typography variant="body2">{leftText}</Typography>
      {room.canRemind && (
        <Button onClick={() => remind.run()} disabled={remind.busy} data-testid="token-remind">
          Ingatkan token
        </Button>
      )}
      {room.canOperate && (
        <Button onClick={() => setRecording(true)} data-testid="token-record">
          Catat sisa kWh
        </Button>
      )}
      {isRecording && <TokenLeftDialog unitId={unitId} onClose={() => setRecording(false)} />}
    </Card>
  )
}
