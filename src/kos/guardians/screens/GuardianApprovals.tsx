import FamilyRestroomOutlined from '@mui/icons-material/FamilyRestroomOutlined'
import { Card } from '@mui/material'
import { gateTexts } from '../../../catalog/gate-texts'
import { ListRow } from '../../../ui/ListRow'
import type { GuardianApproval } from '../guardian-approvals'

/** On the home, for who may approve. */
export const GuardianApprovals = ({ waiting }: { waiting: readonly GuardianApproval[] }) =>
  waiting.map(({ id, title, occupantId }) => (
    <Card key={id}>
      <ListRow
        inItem
        icon={FamilyRestroomOutlined}
        title={title}
        details={gateTexts.waliApprove}
        to={`/wali/${occupantId}`}
        testId={`home-wali-${id}`}
      />
    </Card>
  ))
