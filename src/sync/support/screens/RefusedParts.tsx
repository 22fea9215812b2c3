/*
 * Shows an alert for each refused part of a report, with one button to send it again and one to
 * remove it. Both pass the part's client id to the core.
 */
import { Alert, Box, Button, Typography } from '@mui/material'
import { useAction } from '../../../ui/core'
import { useGoBack } from '../../../ui/Page'
import type { RefusedPart } from '../report-views'

/** What the makers' cloud did not take: it rests until its user decides. */
export const RefusedParts = ({ parts }: { parts: RefusedPart[] }) =>
  parts.map((part) => <Refused key={part.clientId} part={part} />)

function Refused({ part: { clientId, text, remove, isWhole } }: { part: RefusedPart }) {
  const goBack = useGoBack()
  const again = useAction((core) => core.support.sendRefusedAgain)
  const removal = useAction((core) => core.support.removeRefused)
  const drop = async () => {
    // Leaves the page when the removal succeeded and took the whole report, as there is nothing
    // left to show; after a removed reply or picture the report stays open.
    if ((await removal.run(clientId)) && isWhole) goBack()
  }
  // Either action blocks both buttons, so a part can't be removed from here while it is being sent
  // again.
  const isBusy = again.busy || removal.busy
  return (
    <Alert severity="error">
      <Typography sx={{ overflowWrap: 'anywhere' }}>{text}</Typography>
      <Box sx={{ display: 'flex', flexWrap: 'wrap', gap: 1, mt: 1 }}>
        <Button
          color="inherit"
          variant="outlined"
          disabled={isBusy}
          onClick={() => again.run(clientId)}
          data-testid="support-resend"
        >
          Kirim lagi
        </Button>
        <Button color="inherit" disabled={isBusy} onClick={drop} data-testid="support-discard">
          {remove}
        </Button>
      </Box>
    </Alert>
  )
}
