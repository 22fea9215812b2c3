import SavingsOutlined from '@mui/icons-material/SavingsOutlined'
import { Card } from '@mui/material'
import { ListRow } from '../../../ui/ListRow'

/** Leads the owner to what is left to decide. */
export const OldOverpaymentCard = ({ summary }: { summary: string }) => (
  <Card sx={{ mb: 2, bgcolor: 'secondaryContainer.main' }}>
    <ListRow
      inItem
      icon={SavingsOutlined}
      title={summary}
      to="/kelebihan-bayar"
      testId="kos-old-excess-card"
    />
  </Card>
)
