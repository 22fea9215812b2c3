/*
 * Lists who lives in the room and, where the lease has one, the private link of the tenant who
 * answers for it. Tapping that link opens sharing, while an occupant's row leads to their own
 * page.
 */
import LinkOutlined from '@mui/icons-material/LinkOutlined'
import PersonOutlined from '@mui/icons-material/PersonOutlined'
import { Card, List } from '@mui/material'
import { shareText } from '../../../../platform/share'
import { ListRow } from '../../../../ui/ListRow'
import { PaddedSectionTitle } from '../../../../ui/rows'
import type { LeasePage } from '../../lease-page'

export const OccupantsSection = ({ lease }: { lease: LeasePage }) => {
  // Without the right to open tenants the rows stay but lead nowhere. The link has no spaces, so
  // it may break anywhere; otherwise it could run out of a narrow card.
  const { occupants, canOpenTenants, tenantLink } = lease
  return (
    <section>
      <PaddedSectionTitle>Penghuni</PaddedSectionTitle>
      <Card>
        <List disablePadding>
          {occupants.map(({ id, customerId, name, details }) => (
            <ListRow
              key={id}
              icon={PersonOutlined}
              title={name}
              details={details}
              to={canOpenTenants ? `/penghuni/${customerId}` : undefined}
              testId={`lease-occ-${customerId}`}
            />
          ))}
          {tenantLink && (
            <ListRow
              icon={LinkOutlined}
              title="Tautan pribadi penanggung"
              details={<span style={{ overflowWrap: 'anywhere' }}>{tenantLink}</span>}
              onClick={() => shareText(tenantLink)}
              trailing={null}
            />
          )}
        </List>
      </Card>
    </section>
  )
}
