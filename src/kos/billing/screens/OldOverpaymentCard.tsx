import SavingsOutlined from '@mui/icons-material/SavingsOutlined'
import { Card } from '@mui/material'
import { useCore } from '../../../ui/core'
import { ListRow } from '../../../ui/ListRow'

/** Leads the owner to what is left to decide; nothing for anybody else. */
export function OldOverpaymentCard() {
  const { data: summary } = useCore((core) => core.payments.oldOverpaymentSummary)
  return (
    summary && (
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
  )
}
