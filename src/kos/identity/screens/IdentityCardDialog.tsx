import { Box, Button, Dialog, DialogActions, DialogContent, DialogTitle } from '@mui/material'
import { useBackToClose } from '../../../ui/back-to-close'
import { usePictureUrl } from '../../../ui/picture-url'

/** What could be opened; it is held only while the dialog shows it. */
export interface OpenedCard {
  nik: string | null
  photo: Uint8Array | null
  /** Why there is no photo to see. */
  photoProblem: string
}

export function IdentityCardDialog({ card, onClose }: { card: OpenedCard; onClose: () => void }) {
  const url = usePictureUrl(card.photo)
  useBackToClose(true, onClose)
  return (
    <Dialog open onClose={onClose} fullWidth maxWidth="sm" slotProps={{ paper: { sx: wide } }}>
      <DialogTitle sx={{ px: 2, fontVariantNumeric: 'tabular-nums' }}>
        {card.nik ?? 'KTP'}
      </DialogTitle>
      <DialogContent sx={{ px: 2, pb: 1 }}>
        {url && (
          <Box
            component="img"
            src={url}
            alt="Foto KTP"
            sx={{ display: 'block', width: '100%', maxHeight: '65dvh', objectFit: 'contain' }}
          />
        )}
        {!card.photo && card.photoProblem}
      </DialogContent>
      <DialogActions>
        <Button onClick={onClose}>Tutup</Button>
      </DialogActions>
    </Dialog>
  )
}

/** The small print of a card needs all the width that a phone has. */
const wide = { m: 1, width: 'calc(100% - 16px)' }
