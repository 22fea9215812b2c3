/*
 * Lists the people on a lease, each with a row that may open the tenant's page and a button to the
 * guardian page at /wali. Below them comes the private link, if there is one, and a tap shares it.
 */
import LinkOutlined from '@mui/icons-material/LinkOutlined'
import PersonOutlined from '@mui/icons-material/PersonOutlined'
import { Box, Button, Card, List } from '@mui/material'
import { Link } from 'react-router'
import { shareText } from '../../../../platform/share'
import { ListRow } from '../../../../ui/ListRow'
import { PaddedSectionTitle } from '../../../../ui/rows'
import type { LeasePage } from '../../lease-page'

/**
 * Two ids are in play for each person. The occupant's own id is the list key and goes into the
 * /wali path, while customerId goes into the /penghuni path and the test ids. Swapping them would
 * open the wrong address.
 */
export const OccupantsSection = ({ lease }: { lease: LeasePage }) => {
  // Without canOpenTenants the rows still show name and details but lead nowhere; the Wali button
  // stays either way. A missing tenantLink leaves out the last row.
  const { occupants, canOpenTenants, tenantLink } = lease
  return (
    <section>
      <PaddedSectionTitle>Penghuni</PaddedSectionTitle>
      <Card>
        <List disablePadding>
          {occupants.map(({ id, customerId, name, details }) => (
            <Box key={id} component="li" sx={besideButton}>
              <ListRow
                inItem
                icon={PersonOutlined}
                title={name}
                details={details}
                to={canOpenTenants ? `/penghuni/${customerId}` : undefined}
                trailing={null}
                testId={`lease-occ-${customerId}`}
              />
              <Button
                component={Link}
                to={`/wali/${id}`}
                aria-label={`Wali ${name}`}
                sx={{ mr: 1 }}
                data-testid={`lease-wali-${customerId}`}
              >
                Wali
              </Button>
            </Box>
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

// With large letters the button comes below.
const besideButton = {
  display: 'flex',
  flexWrap: 'wrap',
  alignItems: 'center',
  justifyContent: 'flex-end',
  '& > :not(:last-child)': { flex: '1 1 9rem' },
}
