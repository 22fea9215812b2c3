import ChatOutlined from '@mui/icons-material/ChatOutlined'
import { Button } from '@mui/material'
import { useState } from 'react'
import { useAction } from '../../../ui/core'
import { BottomBar } from '../../../ui/Page'
import { showSnack } from '../../../ui/snackbar'
import { openWhatsAppChat } from '../../../ui/whatsapp-chat'

/** The rooms that were written to from this page; who opens it again begins anew. */
export function useToldRooms() {
  const [rooms, setRooms] = useState<readonly string[]>([])
  return {
    rooms,
    add: (unitId: string) => setRooms((old) => (old.includes(unitId) ? old : [...old, unitId])),
  }
}

interface NextRoomBarProps {
  id: string
  told: ReturnType<typeof useToldRooms>
}

/** One chat after another, to every room that is still silent. */
export function NextRoomBar({ id, told: { rooms, add } }: NextRoomBarProps) {
  const next = useAction((core) => core.announcements.nextMessage)
  const write = async () => {
    const found = await next.run(id, rooms)
    if (!found) return
    const message = found.value
    if (!message) return showSnack('Semua kamar yang belum menjawab sudah dikirimi WA')
    // A chat that did not open has told nobody.
    if (await openWhatsAppChat(message.phone, message.text)) add(message.unitId)
  }
  return (
    <BottomBar>
      <Button
        fullWidth
        variant="contained"
        startIcon={<ChatOutlined />}
        disabled={next.busy}
        onClick={write}
        data-testid="ack-next-wa"
      >
        Kirim WA ke berikutnya{rooms.length > 0 && ` (${rooms.length} terkirim)`}
      </Button>
    </BottomBar>
  )
}
