/*
 * Shows the deposits held, with their total and a reminder above a list that leads from each
 * deposit to its lease. The texts come ready from the core as HeldDeposits, so nothing is added up
 * or formatted here, and Loaded passes them on once they are there.
 */
import SavingsOutlined from '@mui/icons-material/SavingsOutlined'
import { Box, Card, Typography } from '@mui/material'
import { useCore } from '../../../ui/core'
import { ListRow } from '../../../ui/ListRow'
import { EmptyMessage, Loaded } from '../../../ui/Loaded'
import { Page } from '../../../ui/Page'
import { KeyValueRow } from '../../../ui/rows'
import { VirtualList } from '../../../ui/VirtualList'
import type { HeldDeposits } from '../held-deposits'

export function Component() {
  const deposits = useCore((core) => core.reports.heldDeposits)
  return (
    <Page title="Deposit yang Anda pegang" width={720}>
      <Loaded from={deposits}>{(held) => <Deposits held={held} />}</Loaded>
    </Page>
  )
}

/**
 * The total stays when there are no rows; only the list gives way to a message. Rows are known by
 * their lease, and the list is told that each is 72 high, so a change to the look of a row has to
 * keep to that height or change the number with it.
 */
const Deposits = ({ held: { totalText, reminder, rows } }: { held: HeldDeposits }) => (
  <>
    <Card sx={{ px: 2, py: 1, mb: 2 }} data-testid="deposits-total">
      <KeyValueRow label="Total" value={totalText} strong />
      <Typography variant="body2" color="textSecondary">
        {reminder}
      </Typography>
    </Card>
    {rows.length === 0 ? (
      <EmptyMessage>Belum ada deposit yang dipegang.</EmptyMessage>
    ) : (
      <Card>
        <VirtualList id="deposits" items={rows} keyOf={({ leaseId }) => leaseId} height={() => 72}>
          {({ leaseId, unitCode, title, details, heldText }) => (
            <ListRow
              inItem
              icon={SavingsOutlined}
              title={title}
              details={details}
              trailing={
                <Box sx={{ pl: 1, fontWeight: 600, fontVariantNumeric: 'tabular-nums' }}>
                  {heldText}
                </Box>
              }
              to={`/kontrak/${leaseId}`}
              testId={`deposit-${unitCode}`}
            />
          )}
        </VirtualList>
      </Card>
    )}
  </>
)
