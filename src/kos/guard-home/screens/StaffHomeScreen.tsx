/*
 * Lays out the guard's start screen from the single answer of `guardHome`, most urgent first:
 * running emergencies, the gate button, then the means to raise an alarm. `HomeEmergencies` is
 * therefore drawn twice, once with the list and once with an empty list and `canRaise`. Without
 * `work` the gate button and cash card can still appear, above a message that the role allows no
 * work here.
 */
import BuildOutlined from '@mui/icons-material/BuildOutlined'
import CampaignOutlined from '@mui/icons-material/CampaignOutlined'
import KitchenOutlined from '@mui/icons-material/KitchenOutlined'
import MeetingRoomOutlined from '@mui/icons-material/MeetingRoomOutlined'
import PersonAddOutlined from '@mui/icons-material/PersonAddOutlined'
import { Box, type SvgIcon } from '@mui/material'
import { useState } from 'react'
import { useNavigate } from 'react-router'
import { MyCashCard } from '../../../pos/handover/screens/MyCashCard'
import { HomeTileGrid } from '../../../ui/home-tiles'
import { EmptyMessage } from '../../../ui/Loaded'
import { HomeEmergencies } from '../../announcements/screens/HomeEmergencies'
import type { GuardHome } from '../guard-home'
import { GateHomeButton } from './GateHomeButton'
import { GuestRoomSheet } from './GuestRoomSheet'
import { GuestsTonight } from './GuestsTonight'
import { LinkGuestsTile } from './LinkGuestsTile'
import { PlateSearch } from './PlateSearch'
import { WaitingParcels } from './WaitingParcels'

/** The home of a guard. */
export const StaffHomeScreen = ({
  home: { userName, gateButton, cashInHand, work },
}: {
  /**
   * The cash card is keyed by shift, so a new shift mounts a fresh card instead of carrying over
   * state from the last.
   */
  home: GuardHome
}) => (
  <div data-testid="home-satpam">
    {work && <HomeEmergencies emergencies={work.emergencies} canRaise={false} />}
    {gateButton && <GateHomeButton label={gateButton} />}
    {work && <HomeEmergencies emergencies={[]} canRaise />}
    {work && work.linkGuests > 0 && (
      <Box sx={{ mb: 2 }}>
        <LinkGuestsTile count={work.linkGuests} />
      </Box>
    )}
    {cashInHand && <MyCashCard key={cashInHand.shiftId} held={cashInHand} userName={userName} />}
    {work ? (
      <GuardWork work={work} />
    ) : (
      <EmptyMessage>
        Peran Anda belum boleh bekerja di pos. Minta pemilik mengubahnya di Staf & PIN.
      </EmptyMessage>
    )}
  </div>
)

/**
 * `NonNullable` makes the caller check the permission result first. Parcels and guests can still
 * be missing one by one, without hiding the search or the tiles.
 */
const GuardWork = ({ work }: { work: NonNullable<GuardHome['work']> }) => (
  <>
    {work.parcels && <WaitingParcels parcels={work.parcels} />}
    <PlateSearch place="satpam" />
    {work.guests && <GuestsTonight guests={work.guests} />}
    <Tasks />
  </>
)

type Tile = [testId: string, label: string, icon: typeof SvgIcon, path: string]

/**
 * These follow the guest tile in this order. Each needs no more than a fixed path, so a new page
 * takes one line here.
 */
const pages: Tile[] = [
  ['satpam-ticket', 'Lapor gangguan', BuildOutlined, '/gangguan/lapor'],
  ['satpam-facilities', 'Fasilitas', KitchenOutlined, '/fasilitas'],
  ['satpam-board', 'Papan kamar', MeetingRoomOutlined, '/kamar'],
  ['satpam-announce', 'Pengumuman', CampaignOutlined, '/pengumuman'],
]

function Tasks() {
  const navigate = useNavigate()
  // Noting a guest needs a lease for its address, so this tile opens the room sheet instead of a
  // page.
  const [isNotingGuest, setNotingGuest] = useState(false)
  const category = 'operational'
  return (
    <Box sx={{ mt: 3 }} data-testid="home-grid">
      <HomeTileGrid
        entries={[
          {
            testId: 'satpam-guest',
            label: 'Catat tamu',
            icon: PersonAddOutlined,
            category,
            onClick: () => setNotingGuest(true),
          },
          ...pages.map(([testId, label, icon, path]) => ({
            ...({ testId, label, icon, category } as const),
            // The paths start with a slash, so they don't depend on where the home is mounted.
            onClick: () => navigate(path),
          })),
        ]}
      />
      {isNotingGuest && <GuestRoomSheet onClose={() => setNotingGuest(false)} />}
    </Box>
  )
}
