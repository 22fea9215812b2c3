/*
 * Shows how a lease goes on or ends: the move-in check, the move-out, a renewal, and buttons for
 * giving notice, changing or withdrawing it, and renewing. What appears is decided by the flags
 * and texts in lease.leaving, not worked out here. Local state only says which dialog is open, and
 * the changes go through core.leases or RenewLeaseDialog.
 */
import Logout from '@mui/icons-material/Logout'
import { Button, Card, List, Typography } from '@mui/material'
import { useState } from 'react'
import { ActionRow } from '../../../../ui/ActionRow'
import { AskDayDialog } from '../../../../ui/AskDayDialog'
import { useAction } from '../../../../ui/core'
import { forgetDrafts } from '../../../../ui/draft'
import { ListRow } from '../../../../ui/ListRow'
import { PaddedSectionTitle } from '../../../../ui/rows'
import { shortDateText } from '../../../../values/days'
import { MoveInCheckRow } from '../../../inspections/screens/MoveInCheckRow'
import type { LeasePage } from '../../lease-page'
import { RenewLeaseDialog } from '../RenewLeaseDialog'

/**
 * Mounts the inner component only when there is something to show, which keeps its hooks
 * unconditional and its leaving prop non-null.
 */
export const LeavingSection = ({ lease: { id, leaving } }: { lease: LeasePage }) =>
  leaving && <Leaving leaseId={id} leaving={leaving} />

interface LeavingProps {
  leaseId: string
  leaving: NonNullable<LeasePage['leaving']>
}

/** How the lease goes on, or ends. */
function Leaving({ leaseId, leaving }: LeavingProps) {
  // canStay does double duty: it shows the buttons to withdraw or change the leaving day, and it
  // gives the day dialog the title for a change instead of a first notice. lastDay is where that
  // dialog starts, and daysSinceFirst is how many days back it is told to allow.
  const {
    renewal,
    moveOut,
    canLeave,
    canStay,
    canRenew,
    lastDay,
    daysSinceFirst,
    undoText,
    taken,
  } = leaving
  // One flag serves both 'Penghuni keluar' and 'Ubah tanggal keluar'. Both open the same dialog
  // and save through giveNotice, so a change of day is sent as a notice with the new day.
  const [isAsked, setAsked] = useState(false)
  const [isRenewing, setRenewing] = useState(false)
  const stay = useAction((core) => core.leases.takeNoticeBack, 'Batal keluar')
  // Drafts are dropped only after the run gives a truthy result; otherwise the notice may still
  // stand, and the typed settlement with it. The key holds the lease id, so drafts of other leases
  // aren't named here. It has to match the key under which the move-out screen keeps its draft.
  const takeNoticeBack = async () => {
    // What was typed for the settlement was about that day.
    if (await stay.run(leaseId)) forgetDrafts(`move-out/${leaseId}`)
  }
  return (
    <section>
      <PaddedSectionTitle>Cek kondisi & keluar</PaddedSectionTitle>
      <Card>
        <List disablePadding>
          <MoveInCheckRow leaseId={leaseId} check={leaving.moveInCheck} />
          {moveOut && (
            <ListRow
              icon={Logout}
              title={moveOut.text}
              details={moveOut.details}
              testId="lease-moveout"
              to={moveOut.canOpen ? `/kontrak/${leaseId}/keluar` : undefined}
            />
          )}
          {renewal && <ListRow title={renewal.text} to={`/kontrak/${renewal.id}`} />}
        </List>
      </Card>
      {taken && (
        <Typography variant="body2" color="textSecondary" sx={{ pt: 1 }}>
          {taken}.
        </Typography>
      )}
      <ActionRow>
        {canLeave && (
          <Button variant="outlined" onClick={() => setAsked(true)} data-testid="lease-leave">
            Penghuni keluar
          </Button>
        )}
        {canStay && (
          <Button
            variant="outlined"
            disabled={stay.busy}
            onClick={takeNoticeBack}
            data-testid="lease-leave-cancel"
          >
            Batal keluar
          </Button>
        )}
        {canStay && (
          <Button variant="outlined" onClick={() => setAsked(true)} data-testid="lease-leave-day">
            Ubah tanggal keluar
          </Button>
        )}
        {canRenew && (
          <Button variant="outlined" onClick={() => setRenewing(true)} data-testid="lease-renew">
            Perpanjang
          </Button>
        )}
      </ActionRow>
      {isRenewing && <RenewLeaseDialog leaseId={leaseId} onClose={() => setRenewing(false)} />}
      {isAsked && (
        <AskDayDialog
          title={canStay ? 'Ubah tanggal keluar' : 'Penghuni keluar'}
          label="Hari terakhir tinggal"
          startDay={lastDay}
          daysBack={daysSinceFirst}
          hint={undoText}
          save={(core, day) => core.leases.giveNotice(leaseId, day)}
          doneText={(day) => `Penghuni keluar ${shortDateText(day)}`}
          onClose={() => setAsked(false)}
        />
      )}
    </section>
  )
}
