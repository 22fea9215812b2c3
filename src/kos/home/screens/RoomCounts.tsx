/*
 * Shows how many rooms stand in each state, as tiles that open the room list with a matching
 * filter. It also holds the narrower two-column grid that the money part uses for its own tiles.
 */
import BookmarkAddedOutlined from '@mui/icons-material/BookmarkAddedOutlined'
import DoorFrontOutlined from '@mui/icons-material/DoorFrontOutlined'
import GroupOutlined from '@mui/icons-material/GroupOutlined'
import LogoutOutlined from '@mui/icons-material/LogoutOutlined'
import WarningAmberOutlined from '@mui/icons-material/WarningAmberOutlined'
import { Box } from '@mui/material'
import type { ReactNode } from 'react'
import { useNavigate } from 'react-router'
import { HomeStatTile } from '../../../ui/home-tiles'

/**
 * status picks the count and filter goes into the address; they differ for TERISI, which opens the
 * list with ALL. A state in the counts without an entry here is not shown.
 */
const tiles = [
  { status: 'KOSONG', label: 'Kosong', icon: DoorFrontOutlined, filter: 'KOSONG' },
  { status: 'TERISI', label: 'Terisi', icon: GroupOutlined, filter: 'ALL' },
  { status: 'DIPESAN', label: 'Dipesan', icon: BookmarkAddedOutlined, filter: 'DIPESAN' },
  { status: 'AKAN_KOSONG', label: 'Akan kosong', icon: LogoutOutlined, filter: 'AKAN_KOSONG' },
  { status: 'TELAT', label: 'Telat bayar', icon: WarningAmberOutlined, filter: 'TELAT' },
]

/**
 * A state missing from the counts reads as 0, so all tiles stay in place. Counts of { TERISI: 9,
 * TELAT: 2 } give 9 and 2 and three zeros, and only TELAT is highlighted; at 0 it would be plain
 * like the rest.
 */
export function RoomCounts({ counts }: { counts: Record<string, number> }) {
  const navigate = useNavigate()
  return (
    <Box sx={wrapping}>
      {tiles.map(({ status, label, icon, filter }) => (
        <HomeStatTile
          key={status}
          icon={icon}
          label={label}
          value={String(counts[status] ?? 0)}
          highlighted={status === 'TELAT' && (counts[status] ?? 0) > 0}
          onClick={() => navigate(`/kamar?pilih=${filter}`)}
          testId={`home-stat-${status}`}
        />
      ))}
    </Box>
  )
}

/**
 * In 480px with gaps of 8px three columns fit (3 × 150 + 16 = 466), so five tiles make rows of
 * three and two. The inner min lets a tile shrink where there are less than 150px, instead of
 * running over the edge.
 */
const wrapping = {
  display: 'grid',
  gap: 1,
  gridTemplateColumns: 'repeat(auto-fill, minmax(min(150px, 100%), 1fr))',
}

/** Two beside each other on a phone. */
export const StatTiles = ({ children }: { children: ReactNode }) => (
  <Box
    sx={{
      display: 'grid',
      gap: 1,
      // As wide as the longest name of a month needs.
      gridTemplateColumns: { xs: '17fr 15fr', sm: 'repeat(auto-fill, minmax(170px, 1fr))' },
    }}
  >
    {children}
  </Box>
)
