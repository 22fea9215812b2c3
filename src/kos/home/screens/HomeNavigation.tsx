/*
 * Draws the bar of tabs at the foot of the home and exports its height for others that must keep
 * clear of it. A fixed table gives label, path and icon; the caller's list of paths decides which
 * of them appear.
 */
import HomeOutlined from '@mui/icons-material/HomeOutlined'
import MeetingRoomOutlined from '@mui/icons-material/MeetingRoomOutlined'
import MoreHoriz from '@mui/icons-material/MoreHoriz'
import ReceiptLongOutlined from '@mui/icons-material/ReceiptLongOutlined'
import { BottomNavigation, BottomNavigationAction, Paper } from '@mui/material'
import { Link } from 'react-router'
import { homeTabs } from './home-tabs'

/** Grows with the letters. */
export const NAVIGATION_HEIGHT = 'calc(40px + 1.25rem)'

/**
 * The order here is the order on the screen, whatever the order of the shown paths. A path in that
 * list without an entry here gets no tab.
 */
const tabs = [
  { label: 'Beranda', path: homeTabs.today, icon: HomeOutlined, testId: 'nav-home' },
  { label: 'Kamar', path: homeTabs.rooms, icon: MeetingRoomOutlined, testId: 'nav-rooms' },
  { label: 'Tagihan', path: homeTabs.bills, icon: ReceiptLongOutlined, testId: 'nav-bills' },
  { label: 'Lainnya', path: homeTabs.more, icon: MoreHoriz, testId: 'nav-more' },
]

interface HomeNavigationProps {
  /**
   * Compared as a whole with the path of each tab to mark the selected one.
   */
  path: string
  /** undefined: not known yet. */
  shown: readonly string[] | undefined
}

/** A tap takes the place of the part before: the way back leaves the app from any of them. */
export function HomeNavigation({ path, shown }: HomeNavigationProps) {
  // Until the paths are known the bar stands empty at its full height, so the page doesn't jump
  // later. With letters of 16px that height is 40 + 20 = 60px. On a screen 320px wide a label may
  // take 19.2px at most: the usual 12.8px fits, but at a root size of 32px the 25.6px are cut to
  // 19.2px.
  return (
    <Paper
      component="nav"
      square
      elevation={0}
      data-testid="home-nav"
      sx={{
        position: 'sticky',
        bottom: 0,
        zIndex: 'appBar',
        borderTop: 1,
        borderColor: 'divider',
        pb: 'env(safe-area-inset-bottom)',
      }}
    >
      <BottomNavigation
        showLabels
        value={path}
        sx={{
          height: NAVIGATION_HEIGHT,
          '& > *': { px: 0, minWidth: 0 },
          // The longest name takes its quarter of the screen, and no more.
          '&& .MuiBottomNavigationAction-label': { fontSize: 'min(0.8rem, 6vw)' },
        }}
      >
        {tabs
          .filter(({ path }) => shown?.includes(path))
          .map(({ label, path, icon: Icon, testId }) => (
            <BottomNavigationAction
              key={path}
              component={Link}
              to={path}
              replace
              value={path}
              label={label}
              icon={<Icon />}
              data-testid={testId}
            />
          ))}
      </BottomNavigation>
    </Paper>
  )
}
