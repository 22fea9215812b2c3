import NightShelterOutlined from '@mui/icons-material/NightShelterOutlined'
import { Card } from '@mui/material'
import { ListRow } from '../../../ui/ListRow'

/** Guests whom tenants reported on their pages, and who wait for an answer. */
export const LinkGuestsTile = ({ count }: { count: number }) => (
  <Card>
    <ListRow
      inItem
      icon={NightShelterOutlined}
      title={`Tamu dari tautan menunggu persetujuan (${count})`}
      details="Setujui atau tolak dengan alasan"
      to="/tamu-tautan"
      testId="home-link-guests"
    />
  </Card>
)
