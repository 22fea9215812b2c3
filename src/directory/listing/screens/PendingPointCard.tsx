/*
 * Shows a location that staff proposed for an outlet and lets it be checked on the map, taken or
 * rejected. Both decisions run through one action that tells the core; rejecting asks for
 * confirmation first. The card does not change the proposal it was given: the caller hears of the
 * result through `onDecided` and does what follows.
 */
import AddLocationAlt from '@mui/icons-material/AddLocationAlt'
import MapOutlined from '@mui/icons-material/MapOutlined'
import { Button, Card, CardContent, Stack, Typography } from '@mui/material'
import { ActionRow } from '../../../ui/ActionRow'
import { askConfirmation } from '../../../ui/confirm'
import { useAction } from '../../../ui/core'
import { dayTimeText } from '../../../values/days'
import { formatAccuracyMetres } from '../../map-point/gps-fix'
import { openMapPoint } from '../../map-point/screens/open-map-point'
import type { PendingPointProposal } from '../pending-point'

interface PendingPointCardProps {
  proposal: PendingPointProposal
  /**
   * Optional, for places where nothing else has to follow. The profile screen uses it to copy a
   * taken point into its open form.
   */
  onDecided?: (isTaken: boolean) => void
}

/** A point that staff sent from the building: whoever is in charge takes it or throws it away. */
export function PendingPointCard({ proposal, onDecided }: PendingPointCardProps) {
  const { locationId, outletName, proposerName, accuracyM, proposedAt } = proposal
  // The first function does the work, the second words the message from its result. One action
  // serves both buttons, so `busy` blocks them together and a tap on the other cannot start a
  // second decision meanwhile. The map button stays usable.
  const decision = useAction(
    (core) => async (take: boolean) => {
      // The time goes along, so the decision names the proposal that was on the card and not just
      // the building.
      await core.listing.decidePoint(locationId, { take, proposedAt })
      // Handed on because the message differs between taking and rejecting.
      return take
    },
    (isTaken) => (isTaken ? `Titik lokasi ${outletName} disimpan` : 'Titik ditolak'),
  )
  const decide = async (take: boolean) => {
    // Only a rejection asks, since it throws the proposal away. With `take` true the condition
    // ends at its first part and no dialog opens.
    if (!take && !(await askConfirmation(rejection(proposal)))) return
    if (await decision.run(take)) onDecided?.(take)
  }
  return (
    <Card data-testid={`pending-card-${locationId}`}>
      <CardContent sx={{ p: 1.5, '&:last-child': { pb: 0 } }}>
        <Stack direction="row" spacing={1.5}>
          <AddLocationAlt color="primary" />
          <div>
            <Typography data-testid={`pending-point-${locationId}`}>
              Titik lokasi {outletName} dikirim oleh {proposerName} (
              {formatAccuracyMetres(accuracyM)})
            </Typography>
            {proposedAt && (
              <Typography variant="body2" color="textSecondary">
                Dikirim {dayTimeText(proposedAt)} · belum dipakai sampai disetujui
              </Typography>
            )}
          </div>
        </Stack>
        <ActionRow>
          <Button
            startIcon={<MapOutlined />}
            onClick={() => openMapPoint(proposal)}
            data-testid={`pending-map-${locationId}`}
          >
            Cek di peta
          </Button>
          <Button
            disabled={decision.busy}
            onClick={() => decide(false)}
            data-testid={`pending-reject-${locationId}`}
          >
            Tolak
          </Button>
          <Button
            variant="contained"
            disabled={decision.busy}
            onClick={() => decide(true)}
            data-testid={`pending-approve-${locationId}`}
          >
            Setujui
          </Button>
        </ActionRow>
      </CardContent>
    </Card>
  )
}

/**
 * Says what is lost and what is not: the proposal goes, the stored location of the outlet stays.
 */
const rejection = ({ proposerName, outletName }: PendingPointProposal) => ({
  title: 'Tolak titik ini?',
  text: `Titik dari ${proposerName} dibuang. Titik lokasi ${outletName} yang tersimpan tidak berubah.`,
  yes: 'Tolak',
  testId: 'pending-reject-confirm',
})
