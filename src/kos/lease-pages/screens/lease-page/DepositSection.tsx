import CallMade from '@mui/icons-material/CallMade'
import CallReceived from '@mui/icons-material/CallReceived'
import { Box, Button, Card, List } from '@mui/material'
import { useState } from 'react'
import { useCashReceiptGuard } from '../../../../pos/cash/screens/cash-receipt-guard'
import { useAction } from '../../../../ui/core'
import { ListRow } from '../../../../ui/ListRow'
import { KeyValueRow, PaddedSectionTitle } from '../../../../ui/rows'
import { rupiahText } from '../../../../values/money'
import type { LeasePage } from '../../lease-page'
import { TakeDepositDialog } from './TakeDepositDialog'

export const DepositSection = ({ lease: { id, deposit } }: { lease: LeasePage }) =>
  deposit && <Deposit leaseId={id} deposit={deposit} />

interface DepositProps {
  leaseId: string
  deposit: NonNullable<LeasePage['deposit']>
}

function Deposit({ leaseId, deposit }: DepositProps) {
  const { held, unpaidIdr, canTake, mayBeHeld, movements } = deposit
  const guardCashReceipt = useCashReceiptGuard()
  const take = useAction((core) => core.leases.addDeposit, 'Deposit diterima')
  const note = useAction((core) => core.leases.addDeposit, 'Deposit lama dicatat')
  /** Stays while the dialog goes: the page has the new rest by then. */
  const [asked, setAsked] = useState({ open: false, amountIdr: 0 })
  const answer = async (how?: 'TAKE' | 'HELD') => {
    // A hurried second tap finds it answered.
    if (!asked.open) return
    setAsked({ ...asked, open: false })
    if (how === 'HELD') await note.run(leaseId, asked.amountIdr, { opening: true })
    if (how === 'TAKE' && (await guardCashReceipt())) await take.run(leaseId, asked.amountIdr)
  }
  return (
    <section>
      <PaddedSectionTitle
        trailing={
          canTake && (
            <Button
              disabled={take.busy || note.busy}
              onClick={() => setAsked({ open: true, amountIdr: unpaidIdr })}
              data-testid="lease-deposit-in"
            >
              Terima sisa
            </Button>
          )
        }
      >
        Uang jaminan (deposit)
      </PaddedSectionTitle>
      <Box data-testid="lease-deposit-held">
        <KeyValueRow label="Dipegang sekarang" value={held} strong />
      </Box>
      {unpaidIdr > 0 && <KeyValueRow label="Belum dibayar" value={rupiahText(unpaidIdr)} />}
      {movements.length > 0 && (
        <Card>
          <List disablePadding>
            {movements.map(({ id, isIn, title, details }) => (
              <ListRow
                key={id}
                icon={isIn ? CallReceived : CallMade}
                title={title}
                details={details}
              />
            ))}
          </List>
        </Card>
      )}
      <TakeDepositDialog {...asked} mayBeHeld={mayBeHeld} answer={answer} />
    </section>
  )
}
