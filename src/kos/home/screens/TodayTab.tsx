/*
 * Builds today's part of the home from a single view of the core. That view may carry a part for
 * the house, one for the guard and one for the technician, and each one present is drawn. The
 * house part is a long column of cards, most of them shown only when the view has something for
 * them, with the menu tiles at its end. What to show is decided in the view; the code here keeps
 * the order and the spacing.
 */
import ContactPageOutlined from '@mui/icons-material/ContactPageOutlined'
import PendingActionsOutlined from '@mui/icons-material/PendingActionsOutlined'
import { Box, Card, Stack } from '@mui/material'
import { useNavigate } from 'react-router'
import { DamagedDataCard } from '../../../backoffice/backup/screens/DamagedDataCard'
import { MyCashCard } from '../../../pos/handover/screens/MyCashCard'
import { OwnerCashReminders } from '../../../pos/handover/screens/OwnerCashReminders'
import { OwnerAccountPrompt } from '../../../sync/status/screens/OwnerAccountPrompt'
import { useCore } from '../../../ui/core'
import { HomeTileGrid } from '../../../ui/home-tiles'
import { ListRow } from '../../../ui/ListRow'
import { Loaded } from '../../../ui/Loaded'
import { HomeEmergencies } from '../../announcements/screens/HomeEmergencies'
import { FailedPayments } from '../../billing/screens/FailedPayments'
import { OldOverpaymentCard } from '../../billing/screens/OldOverpaymentCard'
import { GateHomeButton } from '../../guard-home/screens/GateHomeButton'
import { LinkGuestsTile } from '../../guard-home/screens/LinkGuestsTile'
import { StaffHomeScreen } from '../../guard-home/screens/StaffHomeScreen'
import { TodayTasksCard } from '../../guard-home/screens/TodayTasksCard'
import { GuardianApprovals } from '../../guardians/screens/GuardianApprovals'
import { NotificationPrompt } from '../../notifications/screens/NotificationPrompt'
import type { MenuEntry } from '../home-menu'
import type { HouseToday } from '../home-view'
import { ComfortCard } from './ComfortCard'
import { EndedLeases, EndingLeases, OverdueBookings } from './LeaseCards'
import { MoneyBlock } from './MoneyBlock'
import { menuIcons } from './menu-icons'
import { RoomCounts } from './RoomCounts'
import { SetUpCard } from './SetUpCard'
import { TechnicianHome } from './TechnicianHome'
import { ZoneCard } from './ZoneCard'

export function Component() {
  // The same query that the frame round the tabs prefers while this tab is open.
  const home = useCore((core) => core.kosHome.view)
  // The three parts are tested one by one and don't exclude each other. A technician without
  // tickets still gets the part, as an empty list is truthy. The notification offer is drawn here
  // only without a house, because Today places it among its own cards and it would otherwise
  // appear twice.
  return (
    <Loaded from={home}>
      {({ house, guard, technician, offersNotifications }) => (
        <>
          {house && <Today view={house} offersNotifications={offersNotifications} />}
          {guard && <StaffHomeScreen home={guard} />}
          {technician && <TechnicianHome tickets={technician} />}
          {!house && offersNotifications && (
            <Box sx={{ mt: 3 }}>
              <NotificationPrompt />
            </Box>
          )}
        </>
      )}
    </Loaded>
  )
}

/**
 * The offer is handed on separately because it belongs to the whole view and not to its house
 * part.
 */
interface TodayProps {
  view: HouseToday
  offersNotifications: boolean
}

function Today({ view, offersNotifications }: TodayProps) {
  const { running, cashInHand, oldOverpayments, comfort, setUpText, rooms, money } = view
  // The order is the order of urgency on the screen: emergencies and damaged data come before
  // anything else, the menu last. The cards above the Stack don't get its spacing, which is why
  // the boxes there carry their own margin; a card moved into the Stack should lose it. Inside, a
  // part that draws nothing leaves no gap. linkGuests is compared with 0 so that a zero isn't
  // printed. The shift is the key of MyCashCard, so a new shift starts with a new card and no
  // state of the last one.
  return (
    <>
      <HomeEmergencies emergencies={view.emergencies} canRaise={view.canRaiseEmergency} />
      {view.hasDamage && <DamagedDataCard />}
      <FailedPayments failed={view.failedPayments} />
      {view.gateButton && <GateHomeButton label={view.gateButton} />}
      {view.tasks && (
        <Box sx={{ mb: 2 }}>
          <TodayTasksCard tasks={view.tasks} />
        </Box>
      )}
      {running && (
        <Card sx={{ mb: 2 }}>
          <ListRow
            inItem
            icon={PendingActionsOutlined}
            {...running}
            to="/masih-berjalan"
            testId="home-running"
          />
        </Card>
      )}
      <OwnerCashReminders reminders={view.cashReminders} />
      {cashInHand && (
        <MyCashCard key={cashInHand.shiftId} held={cashInHand} userName={view.userName} />
      )}
      {oldOverpayments && <OldOverpaymentCard summary={oldOverpayments} />}
      <Stack spacing={1.5}>
        {view.zoneQuestion && <ZoneCard zones={view.zoneQuestion} />}
        {view.linkGuests > 0 && <LinkGuestsTile count={view.linkGuests} />}
        <GuardianApprovals waiting={view.guardianApprovals} />
        {comfort && <ComfortCard alerts={comfort} />}
        {setUpText && <SetUpCard text={setUpText} />}
        {view.needsOwnerAccount && <OwnerAccountPrompt />}
        {rooms && <RoomCounts counts={rooms} />}
        {money && <MoneyBlock money={money} />}
        <OverdueBookings bookings={view.overdueBookings} />
        <EndedLeases leases={view.endedLeases} />
        <EndingLeases leases={view.endingLeases} />
        {view.rtReportText && (
          <Card>
            <ListRow
              inItem
              icon={ContactPageOutlined}
              title={view.rtReportText}
              to="/daftar-rt"
              testId="home-rt"
            />
          </Card>
        )}
        {/* An offer may wait below what has to be done today. */}
        {offersNotifications && <NotificationPrompt />}
        <MenuGrid menu={view.menu} />
      </Stack>
    </>
  )
}

/**
 * Translates menu entries into the tiles of the grid: the icon's name becomes a component and the
 * path a tap. An entry without a group falls under 'operational'.
 */
function MenuGrid({ menu }: { menu: readonly MenuEntry[] }) {
  const navigate = useNavigate()
  // The badge is added only when it is truthy: an entry without one gets no badge property at all,
  // rather than one set to undefined.
  return (
    <div data-testid="home-grid">
      <HomeTileGrid
        entries={menu.map(({ key, label, icon, group = 'operational', path, badge }) => ({
          icon: menuIcons[icon],
          label,
          category: group,
          // Each tile closes over the path of its own entry, so one navigate serves them all.
          onClick: () => navigate(path),
          testId: key,
          ...(badge && { badge }),
        }))}
      />
    </div>
  )
}
