import CallMade from '@mui/icons-material/CallMade'
import CallReceived from '@mui/icons-material/CallReceived'
import { Box, Button, Card, List } from '@mui/material'
import { useState } from 'react'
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
  /** While it is asked: the page has the new rest before the dialog is gone. */
  const [askedIdr, setAskedIdr] = useState<number>()
  return (
    <section>
      <PaddedSectionTitle
        trailing={
          canTake && (
            <Button onClick={() => setAskedIdr(unpaidIdr)} data-testid="lease-deposit-in">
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
      {askedIdr && (
        <TakeDepositDialog
          leaseId={leaseId}
          amountIdr={askedIdr}
          mayBeHeld={mayBeHeld}
          onClose={() => setAskedIdr(undefined)}
        />
      )}
    </section>
  )
}
