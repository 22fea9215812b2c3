/*
 * Shows the open shift: what the drawer should hold, the sales, and the buttons to move cash or
 * close the shift. The figures come ready in `shift`, and nothing is added up here. A single state
 * value tells which dialog is open; the dialogs do the saving themselves, and a closed shift is
 * passed on to the screen through `onClosed`.
 */
import Add from '@mui/icons-material/Add'
import LockOutlined from '@mui/icons-material/LockOutlined'
import Remove from '@mui/icons-material/Remove'
import { Box, Button, Divider, Stack, Typography } from '@mui/material'
import { useState } from 'react'
import { BottomBar } from '../../../ui/Page'
import { KeyValueRow } from '../../../ui/rows'
import { dayTimeText } from '../../../values/days'
import { rupiahText } from '../../../values/money'
import type { Shift } from '../open-shifts'
import type { OpenShift, ShiftRow } from '../shift-view'
import { CashMovementDialog } from './CashMovementDialog'
import { CloseShiftDialog } from './CloseShiftDialog'

interface OpenShiftDetailsProps {
  shift: OpenShift
  /**
   * Passed through to the closing dialog, which calls it only after the close was saved.
   */
  onClosed: (shift: Shift) => void
}

export function OpenShiftDetails({ shift, onClosed }: OpenShiftDetailsProps) {
  // One value for three dialogs means that two can't be open at once. A hidden dialog is
  // unmounted, so the closing dialog forgets that something was counted and has to be given a
  // count again the next time it opens.
  const [dialog, setDialog] = useState<'IN' | 'OUT' | 'CLOSE'>()
  const hide = () => setDialog(undefined)
  return (
    <Stack component="section" sx={{ flex: 1 }}>
      <Stack spacing={1.5} sx={{ pb: 2 }}>
        <Typography color="textSecondary">Dibuka {dayTimeText(shift.openedAt)}</Typography>
        <Divider />
        <div data-testid="shift-drawer">
          <Rows rows={shift.drawer} />
          <KeyValueRow
            label="Uang di laci seharusnya"
            value={rupiahText(shift.expectedCash)}
            strong
          />
        </div>
        <Divider />
        <div data-testid="shift-sales">
          <Rows rows={shift.sales} />
        </div>
        {shift.canMoveCash && (
          <Stack direction="row" spacing={1.5}>
            <Button
              fullWidth
              variant="outlined"
              startIcon={<Add />}
              onClick={() => setDialog('IN')}
              data-testid="shift-cash-in"
            >
              Kas masuk
            </Button>
            <Button
              fullWidth
              variant="outlined"
              startIcon={<Remove />}
              onClick={() => setDialog('OUT')}
              data-testid="shift-cash-out"
            >
              Kas keluar
            </Button>
          </Stack>
        )}
      </Stack>
      <BottomBar>
        <Button
          fullWidth
          variant="contained"
          startIcon={<LockOutlined />}
          onClick={() => setDialog('CLOSE')}
          data-testid="shift-close"
        >
          Tutup shift
        </Button>
      </BottomBar>
      {(dialog === 'IN' || dialog === 'OUT') && <CashMovementDialog type={dialog} onClose={hide} />}
      {dialog === 'CLOSE' && <CloseShiftDialog shift={shift} onClose={hide} onClosed={onClosed} />}
    </Stack>
  )
}

/**
 * `amount` is finished text such as "-Rp45.000", sign included, so it is shown as it is, while
 * `expectedCash` is a number and needs `rupiahText`. The key joins label and amount: rows may
 * share a label as long as their amounts differ.
 */
const Rows = ({ rows }: { rows: readonly ShiftRow[] }) =>
  rows.map(({ label, amount, indented }) => (
    <Box key={`${label} ${amount}`} sx={{ pl: indented ? 2 : 0 }}>
      <KeyValueRow label={label} value={amount} />
    </Box>
  ))
