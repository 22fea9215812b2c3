/*
 * Turns the tone of a room into an icon and colours, so that the tile and the status card look
 * alike. The table is keyed by the tone's code, and roomToneOf is the way in, with a fallback for
 * codes that the table lacks.
 */
import BuildOutlined from '@mui/icons-material/BuildOutlined'
import ExitToApp from '@mui/icons-material/ExitToApp'
import History from '@mui/icons-material/History'
import MeetingRoomOutlined from '@mui/icons-material/MeetingRoomOutlined'
import PersonOutlined from '@mui/icons-material/PersonOutlined'
import PriorityHigh from '@mui/icons-material/PriorityHigh'
import Schedule from '@mui/icons-material/Schedule'
import type { SvgIcon } from '@mui/material'
import type { SxProps, Theme } from '@mui/material/styles'

interface RoomTone {
  icon: typeof SvgIcon
  paint: SxProps<Theme>
}

type Colors = [background: string, text: string]

/**
 * Gives an array of two styles, the second applied in dark mode only. Other tones hold a plain
 * object, so whoever uses a paint has to flatten it into sx.
 */
const paint = (light: Colors, dark: Colors): SxProps<Theme> => [
  { bgcolor: light[0], color: light[1] },
  (theme) => theme.applyStyles('dark', { backgroundColor: dark[0], color: dark[1] }),
]

const muted: RoomTone = {
  icon: BuildOutlined,
  paint: { bgcolor: 'action.selected', color: 'text.secondary' },
}

const tones: Record<string, RoomTone | undefined> = {
  TELAT: {
    icon: PriorityHigh,
    paint: { bgcolor: 'errorContainer.main', color: 'errorContainer.contrastText' },
  },
  KOSONG: {
    icon: MeetingRoomOutlined,
    paint: paint(['#D1FAE5', '#065F46'], ['#0B3D2E', '#A7F3D0']),
  },
  DIPESAN: { icon: Schedule, paint: paint(['#FEF3C7', '#78350F'], ['#453005', '#FDE68A']) },
  AKAN_KOSONG: { icon: ExitToApp, paint: paint(['#DBEAFE', '#1E3A8A'], ['#13305A', '#BFDBFE']) },
  PERBAIKAN: muted,
  NONAKTIF: muted,
  // Of a lease that is over.
  SELESAI: { ...muted, icon: History },
}

const occupied: RoomTone = {
  icon: PersonOutlined,
  paint: { bgcolor: 'background.paper', color: 'text.secondary' },
}

/**
 * Any tone without an entry looks occupied, so a new code needs its own entry to stand out.
 */
export const roomToneOf = (tone: string) => tones[tone] ?? occupied
