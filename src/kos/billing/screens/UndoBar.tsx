/*
 * Shows a shrinking bar while a payment can be undone, with one button to take it back and one to
 * store it at once. The bar is only a picture of the time left: the storing itself is done by the
 * timer in `useUndoablePayment`, which runs on the same `UNDO_SECONDS`.
 */
import { Box, Button, keyframes, Typography } from '@mui/material'
import { BottomBar } from '../../../ui/Page'
import { rupiahText } from '../../../values/money'
import { UNDO_SECONDS, type UndoablePayment } from './undoable-payment'

/**
 * Names only the end state, so the bar starts at its full width. With the origin on the left it
 * shrinks towards that side, and `forwards` keeps it at zero instead of letting it jump back to
 * full.
 */
const runOut = keyframes`to { transform: scaleX(0) }`

/** The moment in which a payment can still be taken back. */
export const UndoBar = ({
  amountIdr,
  payment,
}: {
  amountIdr: number
  /**
   * Its `busy` covers storing and undoing alike, so neither button can start a second action while
   * one is under way.
   */
  payment: UndoablePayment
}) => (
  <BottomBar>
    <Box
      sx={{
        height: 4,
        mb: 1,
        bgcolor: 'primary.main',
        transformOrigin: 'left',
        animation: `${runOut} ${UNDO_SECONDS}s linear forwards`,
      }}
    />
    <Box
      role="status"
      data-testid="pay-undo-bar"
      sx={{ display: 'flex', alignItems: 'center', gap: 1, mb: 1 }}
    >
      <Typography sx={{ flex: 1 }}>Menyimpan {rupiahText(amountIdr)}…</Typography>
      <Button
        variant="outlined"
        disabled={payment.busy}
        onClick={payment.undo}
        data-testid="pay-undo"
      >
        Urungkan
      </Button>
    </Box>
    <Button
      variant="contained"
      fullWidth
      disabled={payment.busy}
      onClick={payment.store}
      data-testid="pay-receipt"
    >
      Kuitansi sekarang
    </Button>
  </BottomBar>
)
