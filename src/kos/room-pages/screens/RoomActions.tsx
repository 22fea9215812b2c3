/*
 * Draws the buttons for one room from the flags that roomDetail worked out, without deciding
 * anything about permissions itself. Most are links that carry the id of the room or its lease to
 * another page. Two act on the spot: one shares the room's card, the other starts or ends a
 * repair.
 */
import { Button } from '@mui/material'
import { Link } from 'react-router'
import { shareFile, shareText } from '../../../platform/share'
import { ActionRow } from '../../../ui/ActionRow'
import { useAction } from '../../../ui/core'
import type { RoomDetail } from '../room-detail'

/** What can be done with a room as it stands. */
export function RoomActions({ id, room }: { id: string; room: RoomDetail }) {
  // Called with 'PERBAIKAN' to begin a repair and with null to end it, depending on isInRepair.
  const setStatus = useAction((core) => core.rooms.setStatus)
  const share = useAction((core) => async () => {
    // The card is fetched when the button is tapped, not when the page opens.
    const { subject, text, photo } = await core.rooms.card(id)
    // Without a photo the text is shared alone; with one, the text goes along with the file.
    if (!photo) return shareText(text, subject)
    return shareFile(
      { name: `kamar-${room.code}.jpg`, type: 'image/jpeg', content: photo },
      subject,
      text,
    )
  })
  // The links for converting and for guests read room.lease?.id. Their flags are true only when
  // the room has a lease, so the address does not end up with "undefined".
  return (
    <ActionRow>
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
      {room.canReport && (
        <Button
          component={Link}
          to={`/gangguan/lapor?kamar=${id}`}
          variant="outlined"
          data-testid="room-report"
        >
          Lapor gangguan
        </Button>
      )}
      {room.canNoteGuest && (
        <Button
          component={Link}
          to={`/kontrak/${room.lease?.id}/tamu`}
          variant="outlined"
          data-testid="room-guest"
        >
          Tamu menginap
        </Button>
      )}
      <Button
        variant="outlined"
        disabled={share.busy}
        onClick={() => share.run()}
        data-testid="room-card"
      >
        Kirim kartu kamar
      </Button>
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
    </ActionRow>
  )
}
