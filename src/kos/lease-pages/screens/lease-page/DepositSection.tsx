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
  const [isTaking, setTaking] = useState(false)
  return (
    <section>
      <PaddedSectionTitle
        trailing={
          canTake && (
            <Button onClick={() => setTaking(true)} data-testid="lease-deposit-in">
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
      {isTaking && (
        <TakeDepositDialog
          leaseId={leaseId}
          amountIdr={unpaidIdr}
          mayBeHeld={mayBeHeld}
          onClose={() => setTaking(false)}
        />
      )}
    </section>
  )
}
