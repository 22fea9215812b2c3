import TouchAppOutlined from '@mui/icons-material/TouchAppOutlined'
import { Alert, Button } from '@mui/material'
import { useState } from 'react'

const KNOWN = 'board-picking-known'

/** Who has picked a room by a long press needs no hint when the board opens again. */
export const notePickingKnown = () => localStorage.setItem(KNOWN, '1')

/** Nobody finds a long press by looking. */
export function PickingHint() {
  const [isKnown, setKnown] = useState(() => localStorage.getItem(KNOWN) !== null)
  if (isKnown) return null
  return (
    <Alert
      severity="info"
      icon={<TouchAppOutlined />}
      action={
        <Button
          color="inherit"
          onClick={() => {
            notePickingKnown()
            setKnown(true)
          }}
        >
          Mengerti
        </Button>
      }
      data-testid="board-picking-hint"
      // With large letters the button comes below.
      sx={{ mt: 1, flexWrap: 'wrap', '.MuiAlert-message': { flex: '1 1 6rem' } }}
    >
      Tekan lama satu kamar untuk memilih beberapa kamar sekaligus.
    </Alert>
  )
}
