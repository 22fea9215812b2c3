/*
 * Shows the signed-in person the cash in their open shift and how many payments it came from.
 * `mayHandOver` splits the card: the owner gets a plain row, everybody else also a button that
 * opens `CashHandoverDialog` for the same shift.
 */
import AccountBalanceWalletOutlined from '@mui/icons-material/AccountBalanceWalletOutlined'
import { Button, Card, Typography } from '@mui/material'
import { useState } from 'react'
import { ListRow } from '../../../ui/ListRow'
import { KeyValueRow } from '../../../ui/rows'
import { rupiahText } from '../../../values/money'
import type { CashInHand } from '../cash-in-hand'
import { CashHandoverDialog } from './CashHandoverDialog'

interface MyCashCardProps {
  held: CashInHand
  userName: string
}

export function MyCashCard({ held, userName }: MyCashCardProps) {
  // This hook has to stay above the early return below, as React needs the same hooks in the same
  // order at each render.
  const [isHandingOver, setHandingOver] = useState(false)
  if (!held.mayHandOver) {
    return (
      <Card sx={{ mb: 2 }}>
        <ListRow
          inItem
          icon={AccountBalanceWalletOutlined}
          title={`Kas hari ini ${rupiahText(held.cash)}`}
          details={held.since}
          testId="home-cash-today"
        />
      </Card>
    )
  }
  // The dialog is mounted only while it is open, so its count flag starts unset each time and an
  // abandoned count can't enable the button later.
  return (
    <Card sx={{ mb: 2, p: 2 }} data-testid="home-my-cash">
      <Typography component="h2" sx={{ fontWeight: 600 }}>
        Kas saya · {userName}
      </Typography>
      <KeyValueRow
        label="Tunai di tangan"
        value={<span data-testid="my-cash-amount">{rupiahText(held.cash)}</span>}
        strong
      />
      <Typography variant="body2" color="textSecondary" sx={{ mb: 1.5 }}>
        {held.since}
      </Typography>
      <Button
        fullWidth
        variant="contained"
        onClick={() => setHandingOver(true)}
        data-testid="my-cash-handover"
      >
        Setor ke pemilik
      </Button>
      {isHandingOver && <CashHandoverDialog held={held} onClose={() => setHandingOver(false)} />}
    </Card>
  )
}
