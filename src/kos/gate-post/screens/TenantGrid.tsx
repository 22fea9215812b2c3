/*
 * Lays the tenants out in rows of equal tiles and gives the rows to a virtual list. The number of
 * columns follows from the measured width and the letter size, and taps go straight through to the
 * tiles.
 */
import { Box } from '@mui/material'
import { useMemo, useRef } from 'react'
import { remInPixels, useElementWidth } from '../../../ui/element-width'
import { listItem, VirtualList } from '../../../ui/VirtualList'
import type { PostTenant } from '../presence-list'
import { TenantTile } from './TenantTile'

interface TenantGridProps {
  tenants: readonly PostTenant[]
  onTap: (tenant: PostTenant) => void
  onMore: (occupantId: string) => void
}

/**
 * Told to the list as the height of every row, in pixels. Tiles that outgrow it no longer match
 * what the list reckons with.
 */
const ROW_HEIGHT = 124
const WIDEST_TILE_REM = 15

/** Two beside each other on a phone, and one where large letters need the place. */
export function TenantGrid({ tenants, ...actions }: TenantGridProps) {
  const box = useRef<HTMLDivElement>(null)
  // With 16 pixels to the rem a tile is at most 240 wide, so a box of 360 gives 1.5, rounded up to
  // 2 columns. At 24 pixels to the rem the limit is 360, which gives 1. The lower bound of 1
  // covers a width of 0, where the row count below would divide by zero.
  const columns = Math.max(Math.ceil(useElementWidth(box) / (WIDEST_TILE_REM * remInPixels())), 1)
  // Five tenants in 2 columns make 3 rows starting at 0, 2 and 4, the last with one tenant. start
  // lets each tile tell its place among all tenants, not just within its row.
  const rows = useMemo(
    () =>
      Array.from({ length: Math.ceil(tenants.length / columns) }, (_, row) => ({
        start: row * columns,
        tenants: tenants.slice(row * columns, (row + 1) * columns),
      })),
    [tenants, columns],
  )
  return (
    <div ref={box}>
      <VirtualList
        id="gate-list"
        items={rows}
        keyOf={({ tenants: [first] }) => first?.occupantId ?? ''}
        height={() => ROW_HEIGHT}
        gap={8}
        rowsHoldItems
      >
        {(row) => (
          <Box
            sx={{
              display: 'grid',
              gap: 1,
              gridTemplateColumns: `repeat(${columns}, minmax(0, 1fr))`,
            }}
          >
            {row.tenants.map((tenant, index) => (
              <Box
                key={tenant.occupantId}
                {...listItem(row.start + index, tenants.length)}
                sx={{ display: 'grid' }}
              >
                <TenantTile tenant={tenant} {...actions} />
              </Box>
            ))}
          </Box>
        )}
      </VirtualList>
    </div>
  )
}
