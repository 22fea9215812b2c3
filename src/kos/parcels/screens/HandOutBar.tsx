/*
 * Offers the ways to hand out a parcel and shows the cash to collect first. What the main button
 * does depends on the code: with none it hands out directly, with one that is asked for it opens
 * the code dialog, otherwise the dialog for another person. A refusal takes the buttons away.
 */
import { Button, Stack, Typography } from '@mui/material'
import { useState } from 'react'
import { useCashReceiptGuard } from '../../../pos/cash/screens/cash-receipt-guard'
import { useAction } from '../../../ui/core'
import { BottomBar } from '../../../ui/Page'
import { rupiahText } from '../../../values/money'
import type { ParcelPage } from '../parcel-page'
import { CodeDialog } from './CodeDialog'
import { OtherPersonDialog } from './OtherPersonDialog'

interface HandOutBarProps {
  parcel: ParcelPage
  handOut: NonNullable<ParcelPage['handOut']>
}

export function HandOutBar({ parcel, handOut: { codIdr, refusal } }: HandOutBarProps) {
  const [asked, setAsked] = useState<'code' | 'other'>()
  const guardCash = useCashReceiptGuard()
  // Only a parcel with cash to collect goes through the cash guard; any other can be handed out
  // without it.
  const mayStart = async () => codIdr === 0 || guardCash()
  const fetched = useAction(
    (core) => async () => {
      // Stopping at the guard isn't an error. The `false` leads to an empty text, so nothing
      // claims that the parcel was handed out.
      if (!(await mayStart())) return false
      await core.parcels.handOut(parcel.id, { mode: 'NO_CODE' })
      return true
    },
    (done) => (done ? 'Paket diserahkan' : ''),
  )
  const dialog = { parcel, mayStart, onClose: () => setAsked(undefined) }
  const { hasCode, asksCode } = parcel
  // The parcel has a code, but it isn't asked for. The main button then opens the other dialog
  // itself, so the second button would only repeat it.
  const leavesProof = hasCode && !asksCode
  return (
    <BottomBar>
      {codIdr > 0 && (
        <Typography sx={{ pb: 1.5 }} data-testid="package-pay">
          {refusal ?? `Terima COD ${rupiahText(codIdr)} tunai dulu, lalu serahkan paketnya.`}
        </Typography>
      )}
      {!refusal && (
        <Stack spacing={1}>
          <Button
            variant="contained"
            fullWidth
            disabled={fetched.busy}
            onClick={() => (hasCode ? setAsked(asksCode ? 'code' : 'other') : fetched.run())}
            data-testid="package-out"
          >
            {leavesProof ? 'Serahkan paket' : hasCode ? 'Serahkan dengan kode' : 'Sudah diambil'}
          </Button>
          {!leavesProof && (
            <Button
              variant="outlined"
              fullWidth
              onClick={() => setAsked('other')}
              data-testid="package-out-other"
            >
              Diambil orang lain
            </Button>
          )}
        </Stack>
      )}
      {asked === 'code' && <CodeDialog {...dialog} />}
      {asked === 'other' && <OtherPersonDialog {...dialog} />}
    </BottomBar>
  )
}

export interface HandOutDialogProps {
  parcel: ParcelPage
  /** Who takes money needs a shift. */
  mayStart: () => Promise<boolean>
  /**
   * Called on cancelling and after saving alike, so it must do no more than close.
   */
  onClose: () => void
}
