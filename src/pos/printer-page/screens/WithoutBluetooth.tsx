/*
 * Tells the user that this browser cannot print over Bluetooth and offers a sample receipt to try
 * the other ways. Both buttons run the same delivery with a different format, 'PDF' or 'TEXT'. The
 * printer setting is neither read nor changed here.
 */
import PictureAsPdfOutlined from '@mui/icons-material/PictureAsPdfOutlined'
import Share from '@mui/icons-material/Share'
import { Alert, Button, Stack, Typography } from '@mui/material'
import { useDelivery } from '../../../ui/delivery'

/** What is left to do in a browser that reaches no printer. */
export function WithoutBluetooth() {
  // One delivery serves both buttons, so its `busy` blocks both while either runs. With a delivery
  // for each, a PDF and a text could be started side by side.
  const share = useDelivery((core) => core.printer.shareSampleReceipt)
  return (
    <Stack spacing={2.5}>
      <Alert severity="info" data-testid="printer-unavailable">
        Browser ini tidak bisa memakai printer Bluetooth. Untuk mencetak, buka aplikasi dengan
        Chrome di HP Android.
      </Alert>
      <Typography>
        Tanpa printer, struk dan kuitansi tetap bisa diberikan: sebagai PDF atau lewat chat. Coba
        dengan contoh struk:
      </Typography>
      <Stack direction="row" spacing={1.5}>
        <Button
          fullWidth
          variant="outlined"
          startIcon={<PictureAsPdfOutlined />}
          onClick={() => share.run('PDF')}
          disabled={share.busy}
          data-testid="printer-sample-pdf"
        >
          PDF
        </Button>
        <Button
          fullWidth
          variant="outlined"
          startIcon={<Share />}
          onClick={() => share.run('TEXT')}
          disabled={share.busy}
          data-testid="printer-sample-text"
        >
          Bagikan
        </Button>
      </Stack>
    </Stack>
  )
}
