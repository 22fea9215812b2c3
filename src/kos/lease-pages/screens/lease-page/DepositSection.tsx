/*
 * Shows the deposit of a lease: what is held, what is unpaid and the movements so far, with a
 * button to take the rest. DepositSection draws nothing without a deposit, so Deposit can rely on
 * having one. The button asks how the money came, and the answer picks one of two actions that
 * both end in core.leases.addDeposit.
 */
import CallMade from '@mui/icons-material/CallMade'
import CallReceived from '@mui/icons-material/CallReceived'
import { Box, Button, Card, List } from '@mui/material'
import { useCashReceiptGuard } from '../../../../pos/cash/screens/cash-receipt-guard'
import { askWhich } from '../../../../ui/confirm'
import { useAction } from '../../../../ui/core'
import { ListRow } from '../../../../ui/ListRow'
import { KeyValueRow, PaddedSectionTitle } from '../../../../ui/rows'
import { rupiahText } from '../../../../values/money'
import type { LeasePage } from '../../lease-page'

/**
 * Deposit is a component of its own because its hooks must not be called conditionally; here it
 * simply isn't mounted when deposit is missing.
 */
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
  // Calls the same core method as take. The two are kept apart for their own done text, and the
  // button waits while either is busy.
  const note = useAction((core) => core.leases.addDeposit, 'Deposit lama dicatat')
  const takeRest = async () => {
    const answer = await askWhich({
      title: 'Terima sisa deposit',
      text: `${rupiahText(unpaidIdr)} tunai.`,
      yes: 'Terima',
      testId: 'deposit-in-ok',
      otherYes: mayBeHeld
        ? { label: 'Sudah lama saya pegang', testId: 'deposit-in-held' }
        : undefined,
    })
    // Money already held is recorded as opening and skips the cash receipt guard, which stands
    // only before money taken now.
    if (answer === 'OTHER_YES') await note.run(leaseId, unpaidIdr, { opening: true })
    // The guard is asked after the user says yes, and a falsy result ends it with nothing
    // recorded. Any answer other than these two also does nothing.
    if (answer === 'YES' && (await guardCashReceipt())) await take.run(leaseId, unpaidIdr)
  }
  return (
    <section>
      <PaddedSectionTitle
        trailing={
          canTake && (
            <Button
              disabled={take.busy || note.busy}
              onClick={takeRest}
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
    </section>
  )
}
