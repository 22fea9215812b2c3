/*
 * Shows the parcels at the gate: a button to note a new one, then a card with the totals and the
 * first few parcels. The button depends on `canReceive`, while the card is shown even at zero. The
 * top row leads to the whole list, each row below to its own parcel.
 */
import Inventory2Outlined from '@mui/icons-material/Inventory2Outlined'
import { Button, Card, List, Typography } from '@mui/material'
import { Link } from 'react-router'
import { ListRow } from '../../../ui/ListRow'
import { parcelIcon } from '../../parcels/screens/kind-icons'
import type { GuardHome } from '../guard-home'

/**
 * Strips undefined twice: `work` lacks it for a role without the right, `parcels` when that part
 * gave nothing.
 */
type Parcels = NonNullable<NonNullable<GuardHome['work']>['parcels']>

/** A courier waits at the gate for the one, a tenant for the other. */
export const WaitingParcels = ({ parcels }: { parcels: Parcels }) => (
  <>
    {parcels.canReceive && (
      <Button
        fullWidth
        variant="contained"
        component={Link}
        to="/paket/baru"
        startIcon={<Inventory2Outlined />}
        sx={{ minHeight: 56, mb: 2 }}
        data-testid="satpam-package-new"
      >
        Catat paket masuk
      </Button>
    )}
    <Card sx={{ mb: 2 }} data-testid="satpam-packages">
      <List disablePadding>
        <ListRow title={<strong>{parcels.title}</strong>} details={parcels.details} to="/paket" />
        {parcels.first.map(({ id, kind, title, details }) => (
          <ListRow
            key={id}
            icon={parcelIcon(kind)}
            title={title}
            details={details}
            to={`/paket/${id}`}
            trailing={
              <Typography color="primary" sx={{ fontWeight: 600, pl: 1 }}>
                Ambil
              </Typography>
            }
            testId={`satpam-package-${id}`}
          />
        ))}
      </List>
    </Card>
  </>
)
