/*
 * Confirms a stored return and offers its note to print or share. The number and amounts come
 * straight from the refund passed in, so nothing is calculated or saved here. Whether a printer is
 * set up decides the label and icon of the note button, while delivery itself is left to the core.
 */
import PrintOutlined from '@mui/icons-material/PrintOutlined'
import Share from '@mui/icons-material/Share'
import { Alert, Button, Card, Stack } from '@mui/material'
import { useCore } from '../../../ui/core'
import { useDelivery } from '../../../ui/delivery'
import { BottomBar, Page, useGoBack } from '../../../ui/Page'
import { KeyValueRow } from '../../../ui/rows'
import type { RefundMethod, RefundResult } from '../refund-sale'
import { RefundAmounts } from './RefundAmounts'

export interface SavedRefund extends RefundResult {
  method: RefundMethod
  /** What else there is to know of it. */
  notice?: string
}

/** What was given back, with its note for the customer to take along. */
export function RefundSaved({ refund }: { refund: SavedRefund }) {
  // Until the answer is there, hasPrinter is undefined and the button offers sharing.
  const { data: hasPrinter } = useCore((core) => core.printer.hasPrinter)
  // run gets only the id of the return, and busy disables the button so that a second tap doesn't
  // start another delivery.
  const note = useDelivery((core) => core.sales.deliverReturnNote)
  const goBack = useGoBack()
  return (
    <Page title="Retur tersimpan">
      <Stack component="section" sx={{ flex: 1 }}>
        <Card sx={{ px: 2, py: 1, mb: 3 }} data-testid="refund-saved">
          <KeyValueRow label="No. retur" value={refund.number} />
          <RefundAmounts {...refund} />
        </Card>
        {refund.notice && (
          <Alert severity="info" sx={{ mb: 3 }} data-testid="refund-notice">
            {refund.notice}
          </Alert>
        )}
        <BottomBar>
          <Stack spacing={1}>
            <Button
              variant="outlined"
              fullWidth
              startIcon={hasPrinter ? <PrintOutlined /> : <Share />}
              disabled={note.busy}
              onClick={() => note.run(refund.refundId)}
              data-testid="refund-note"
            >
              {hasPrinter ? 'Cetak nota retur' : 'Bagikan nota retur'}
            </Button>
            <Button variant="contained" fullWidth onClick={goBack} data-testid="refund-done">
              Selesai
            </Button>
          </Stack>
        </BottomBar>
      </Stack>
    </Page>
  )
}
