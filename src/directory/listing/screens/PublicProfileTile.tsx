/*
 * Draws one card row that links to the public profile page of a location. Its data come from core
 * by location id, and as long as there are none the tile draws nothing. Both the icon and the
 * detail text follow from that data.
 */
import MapOutlined from '@mui/icons-material/MapOutlined'
import TravelExplore from '@mui/icons-material/TravelExplore'
import { Card, List, ListItemIcon } from '@mui/material'
import { useCore } from '../../../ui/core'
import { ListRow } from '../../../ui/ListRow'
import { directoryProfilePath } from './paths'

interface PublicProfileTileProps {
  locationId: string
  /** Stands before how it shows on the map. */
  lead?: string | undefined
  testId?: string
}

/** The way to a building's public profile; nothing for people who may not change it. */
export function PublicProfileTile({ locationId, lead, testId }: PublicProfileTileProps) {
  const { data: tile } = useCore((core) => core.listing.tile, locationId)
  if (!tile) return null
  // Waiting for the owner's account outranks the plain status. The details join lead and this text
  // with a dot, and filter(Boolean) drops an absent lead, so no stray separator stands in front.
  const status = tile.isWaiting ? 'Tampil di peta setelah akun pemilik tersambung' : tile.status
  return (
    <Card>
      <List disablePadding>
        <ListRow
          leading={
            <ListItemIcon>
              {tile.isListed ? <TravelExplore color="success" /> : <MapOutlined />}
            </ListItemIcon>
          }
          title="Tampil di aplikasi pelanggan"
          details={[lead, status].filter(Boolean).join(' · ')}
          to={directoryProfilePath(locationId)}
          testId={testId ?? `public-profile-tile-${locationId}`}
        />
      </List>
    </Card>
  )
}
