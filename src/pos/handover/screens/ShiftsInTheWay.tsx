/*
 * Shows the shifts that block a change to the `NO_SHIFT` mode and lets each be counted on the
 * spot. Tapping a row puts its line into state, which opens `CashHandoverDialog` for it. As a name
 * is passed along, saving goes through `receiveStaffCash`, which refuses anybody but the owner.
 */
import PointOfSaleOutlined from '@mui/icons-material/PointOfSaleOutlined'
import { Card, List, Typography } from '@mui/material'
import { useState } from 'react'
import { useCore } from '../../../ui/core'
import { ListRow } from '../../../ui/ListRow'
import { dayTimeText } from '../../../values/days'
import { rupiahText } from '../../../values/money'
import type { OpenShiftLine } from '../../cash/cash-mode'
import { CashHandoverDialog } from './CashHandoverDialog'

/** The open shifts that have to be counted before staff can go on without any. */
export function ShiftsInTheWay() {
  const { data } = useCore((core) => core.cash.checkCashModeChange, 'NO_SHIFT')
  // Holds the tapped line itself and not its place in the list, so the dialog keeps its shift if
  // the list changes; undefined means closed.
  const [counted, setCounted] = useState<OpenShiftLine>()
  // Nothing is drawn without data or blockers. The check follows both hooks, which must run at
  // each render.
  if (!data || data.blockers.length === 0) return null
  return (
    <>
      <Typography variant="body2" sx={{ pt: 1, pb: 1 }}>
        Shift ini harus ditutup dulu. Ketuk untuk menghitung uangnya di sini.
      </Typography>
      <Card>
        <List disablePadding>
          {data.blockers.map((shift) => (
            <ListRow
              key={shift.shiftId}
              icon={PointOfSaleOutlined}
              title={`${shift.userName} · ${rupiahText(shift.expectedCash)}`}
              details={`Dibuka ${dayTimeText(shift.openedAt)}`}
              onClick={() => setCounted(shift)}
              testId={`cash-mode-shift-${shift.shiftId}`}
            />
          ))}
        </List>
      </Card>
      {counted && (
        <CashHandoverDialog
          held={{ shiftId: counted.shiftId, cash: counted.expectedCash }}
          staffName={counted.userName}
          onClose={() => setCounted(undefined)}
        />
      )}
    </>
  )
}
