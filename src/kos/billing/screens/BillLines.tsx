/*
 * Lists the lines of a bill with its totals and opens the dialogs that change them. One piece of
 * state holds whichever dialog is open, so there is never more than one at a time. The bill's
 * flags and amounts decide which buttons are offered, while the dialogs get the bill's id and a
 * way to close themselves.
 */
import Close from '@mui/icons-material/Close'
import { Box, Button, Card, List, ListItem, ListItemButton, Stack, Typography } from '@mui/material'
import { type ReactNode, useState } from 'react'
import { KeyValueRow, PaddedSectionTitle } from '../../../ui/rows'
import type { BillDetail } from '../bill-detail'
import { AddLineDialog, RemoveLineDialog, WaiveLateFeeDialog } from './line-dialogs'

/** What the bill is made of, and what it comes to. */
export function BillLines({ bill }: { bill: BillDetail }) {
  // This holds the dialog element itself, with the props it had at the tap. If the bill is read
  // again meanwhile, an open dialog keeps its old line or maximum.
  const [dialog, setDialog] = useState<ReactNode>()
  // Spread into each dialog, so all of them close by setting the state back to undefined.
  const asked = { invoiceId: bill.id, onClose: () => setDialog(undefined) }
  // Apart from the total, an empty value leaves out its whole row. Adding a line and giving a
  // discount share one dialog, and only the discount passes discountableIdr.
  const { total, paid, balance, lateFee, credit, creditLabel } = bill.totals
  return (
    <>
      <PaddedSectionTitle>Rincian</PaddedSectionTitle>
      <Card>
        <List disablePadding>
          {bill.lines.map((line) => (
            <LineRow
              key={line.id}
              line={line}
              onRemove={() => setDialog(<RemoveLineDialog line={line} {...asked} />)}
            />
          ))}
        </List>
      </Card>
      {bill.canEditLines && (
        <Stack direction="row" spacing={1.5} sx={{ mt: 1.5 }}>
          <Button
            variant="outlined"
            onClick={() => setDialog(<AddLineDialog {...asked} />)}
            sx={{ flex: 1, px: 1 }}
            data-testid="bill-add-line"
          >
            Tambah baris
          </Button>
          <Button
            variant="outlined"
            onClick={() =>
              setDialog(<AddLineDialog discountableIdr={bill.discountableIdr} {...asked} />)
            }
            sx={{ flex: 1, px: 1 }}
            data-testid="bill-discount"
          >
            Potongan
          </Button>
        </Stack>
      )}
      <Card sx={{ px: 2, py: 1, mt: 1.5 }}>
        <KeyValueRow label="Total" value={total} strong />
        {paid && <KeyValueRow label="Sudah dibayar" value={paid} />}
        {balance && <KeyValueRow label="Sisa" value={balance} strong />}
        {lateFee && <KeyValueRow label="Denda sampai hari ini" value={lateFee} />}
        {credit && <KeyValueRow label={creditLabel} value={credit} />}
      </Card>
      {bill.sentText && (
        <Typography
          variant="body2"
          color="textSecondary"
          sx={{ mt: 1, px: 2 }}
          data-testid="bill-sent"
        >
          {bill.sentText}
        </Typography>
      )}
      {bill.reducibleLateFeeIdr > 0 && (
        <Button
          fullWidth
          onClick={() =>
            setDialog(<WaiveLateFeeDialog maxIdr={bill.reducibleLateFeeIdr} {...asked} />)
          }
          sx={{ mt: 1 }}
          data-testid="bill-waive"
        >
          Hapus / kurangi denda
        </Button>
      )}
      {dialog}
    </>
  )
}

/** Only what somebody added by hand can be taken away again. */
function LineRow({ line, onRemove }: { line: BillDetail['lines'][number]; onRemove: () => void }) {
  // The same id is used in both forms of the row, so a test finds a line whether or not it can be
  // removed.
  const testId = `bill-line-${line.id}`
  const texts = (
    <Box sx={{ flex: 1 }}>
      <KeyValueRow label={line.label} value={line.amountText} />
    </Box>
  )
  if (!line.canRemove) {
    return (
      <ListItem dense data-testid={testId}>
        {texts}
      </ListItem>
    )
  }
  // The whole row is the button, not just the cross. ListItemButton draws no list item by itself,
  // so the li keeps the list's markup valid, and the cross's title tells screen readers what a tap
  // does.
  return (
    <li>
      <ListItemButton dense onClick={onRemove} data-testid={testId}>
        {texts}
        <Close fontSize="small" titleAccess="Hapus baris" sx={{ ml: 1 }} />
      </ListItemButton>
    </li>
  )
}
