/*
 * Tells the user that another tab holds the store, and hands the decision to continue here to the
 * caller through onTakeOver, because unsaved input in the other tab is lost by it.
 */
import TabUnselected from '@mui/icons-material/TabUnselected'
import { Button } from '@mui/material'
import { MessageScreen } from '../../ui/MessageScreen'
import { appIdentity } from '../../values/identity'

export const OtherTabScreen = ({ onTakeOver }: { onTakeOver: () => void }) => (
  <MessageScreen
    icon={TabUnselected}
    title={`${appIdentity.productName} terbuka di tab lain`}
    text="Data kos hanya bisa dibuka di satu tab. Tutup tab itu, atau lanjutkan di sini. Isian yang belum disimpan di tab lain akan hilang."
  >
    <Button variant="contained" onClick={onTakeOver} data-testid="take-over">
      Lanjutkan di sini
    </Button>
  </MessageScreen>
)
