/*
 * Parcels are listed here by filter, with a way to load older ones and, for those who may receive
 * parcels, a button to record a new one. The address holds the filter and the number of rows asked
 * for, and both go straight into the search. Each choice writes a new address, which in turn gives
 * a new list. There is no other state on this screen to keep in step.
 */
import Inventory2Outlined from '@mui/icons-material/Inventory2Outlined'
import { Box, Button, Card, ListItemIcon, Typography } from '@mui/material'
import { useSearchParams } from 'react-router'
import { AddButton } from '../../../ui/AddButton'
import { FilterBar } from '../../../ui/FilterBar'
import { ListRow } from '../../../ui/ListRow'
import { Loaded } from '../../../ui/Loaded'
import { Page } from '../../../ui/Page'
import { useSearch } from '../../../ui/search'
import { VirtualList } from '../../../ui/VirtualList'
import type { PackageFilter, PackageList, PackageRow } from '../parcel-list'
import { parcelIcon } from './kind-icons'

export function Component() {
  // In the address, so that who comes back from a parcel finds the same list.
  const [params, setParams] = useSearchParams()
  // Without a filter in the address the waiting parcels are shown. The cast checks nothing at run
  // time.
  const filter = (params.get('filter') ?? 'WAITING') as PackageFilter
  // A missing, zero or unreadable number becomes undefined, which leaves the count to
  // core.parcels.list; "40" becomes 40.
  const doneCount = Number(params.get('jumlah')) || undefined
  const parcels = useSearch((core) => core.parcels.list, filter, doneCount)
  // The given parameters replace all those in the address. Choosing a filter thus drops jumlah and
  // starts with a fresh count, while asking for more has to pass the filter again to keep it.
  // Replacing the history entry lets the back button leave the list instead of walking through
  // earlier filters.
  const show = (next: Record<string, string>) =>
    setParams(next, { replace: true, preventScrollReset: true })
  return (
    <Page
      title="Paket"
      width={720}
      floating={
        parcels.data?.canReceive && (
          <AddButton label="Catat paket" to="/paket/baru" testId="package-new" />
        )
      }
    >
      <Loaded from={parcels}>
        {(list) => (
          <>
            <FilterBar
              options={list.filters}
              value={filter}
              onChange={(value) => show({ filter: value })}
              testId="package-filter"
            />
            <Parcels
              {...list}
              isWaiting={filter === 'WAITING'}
              onMore={() => show({ filter, jumlah: String(2 * list.rows.length) })}
            />
          </>
        )}
      </Loaded>
    </Page>
  )
}

type ParcelsProps = Pick<PackageList, 'rows' | 'hasMore'> & {
  isWaiting: boolean
  /**
   * Asks for twice the rows now shown: 30 rows lead to jumlah=60.
   */
  onMore: () => void
}

/**
 * An empty list ends here, before the button for more, so the doubling never starts from 0.
 */
function Parcels({ rows, hasMore, isWaiting, onMore }: ParcelsProps) {
  if (rows.length === 0) {
    return <NoParcels title={isWaiting ? 'Tidak ada paket menunggu' : 'Tidak ada paket'} />
  }
  // Each row is given as 96 high whatever its details hold, so look at that number again when the
  // layout of ParcelRow changes.
  return (
    <>
      <Card sx={{ mt: 1 }}>
        <VirtualList id="package-list" items={rows} keyOf={({ id }) => id} height={() => 96}>
          {(parcel) => <ParcelRow parcel={parcel} />}
        </VirtualList>
      </Card>
      {hasMore && (
        <Button onClick={onMore} sx={{ mt: 1 }} fullWidth data-testid="package-more-done">
          Tampilkan yang lebih lama
        </Button>
      )}
    </>
  )
}

/**
 * The two marks are independent: a lock colours the whole row, a need for care only the icon, and
 * one parcel can carry both.
 */
function ParcelRow({
  parcel: { id, kind, title, details, isLocked, needsCare },
}: {
  parcel: PackageRow
}) {
  const Icon = parcelIcon(kind)
  return (
    <Box sx={isLocked ? { bgcolor: 'errorContainer.main' } : null}>
      <ListRow
        inItem
        leading={
          <ListItemIcon>
            <Icon color={needsCare ? 'warning' : 'inherit'} />
          </ListItemIcon>
        }
        title={title}
        details={details}
        to={`/paket/${id}`}
        testId={`package-${id}`}
      />
    </Box>
  )
}

const NoParcels = ({ title }: { title: string }) => (
  <Box sx={{ display: 'grid', justifyItems: 'center', gap: 1, py: 6, px: 3, textAlign: 'center' }}>
    <Inventory2Outlined color="action" sx={{ fontSize: 48 }} />
    <Typography sx={{ fontWeight: 600 }}>{title}</Typography>
    <Typography color="textSecondary">
      Paket dari kurir yang dicatat petugas muncul di sini.
    </Typography>
  </Box>
)
