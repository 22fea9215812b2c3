/*
 * Shows a notice asking the owner to look at the listing, with one button that confirms the review
 * for this location through core.
 */
import TravelExplore from '@mui/icons-material/TravelExplore'
import { Alert, Button } from '@mui/material'
import { useAction } from '../../../ui/core'
import { directoryHost } from '../../../values/identity'

/** The building has been shown under an older text: its owner looks at it again. */
export function ReviewCard({ locationId }: { locationId: string }) {
  // One action object drives the button: run starts it, and busy locks the button so that a second
  // tap cannot start it again meanwhile.
  const confirmation = useAction(
    (core) => () => core.listing.confirmReview(locationId),
    'Terima kasih, data yang tampil sudah Anda periksa',
  )
  return (
    <Alert severity="info" icon={<TravelExplore />} data-testid="pp-review">
      Sekarang usaha Anda tampil di {directoryHost}. Periksa yang tampil.
      <Button
        variant="contained"
        disabled={confirmation.busy}
        onClick={confirmation.run}
        data-testid="pp-review-ok"
        sx={{ display: 'block', mt: 1.5 }}
      >
        Sudah sesuai
      </Button>
    </Alert>
  )
}
