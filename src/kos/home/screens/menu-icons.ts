/*
 * Gives each icon name of the home menu the Material icon that is drawn for it. The menu's side
 * deals only in the short names of `MenuIcon`, and this table is where they meet the components,
 * so a picture can be changed here without touching a menu entry. Each icon is imported from its
 * own path rather than from the package's index, which spares a development build from reading the
 * whole icon set. `SvgIcon` and `MenuIcon` are imported as types only and leave no import behind
 * at run time.
 */
import AddBusinessOutlined from '@mui/icons-material/AddBusinessOutlined'
import AddHomeOutlined from '@mui/icons-material/AddHomeOutlined'
import ApartmentOutlined from '@mui/icons-material/ApartmentOutlined'
import BadgeOutlined from '@mui/icons-material/BadgeOutlined'
import BarChartOutlined from '@mui/icons-material/BarChartOutlined'
import BedOutlined from '@mui/icons-material/BedOutlined'
import BuildOutlined from '@mui/icons-material/BuildOutlined'
import CalendarMonthOutlined from '@mui/icons-material/CalendarMonthOutlined'
import CampaignOutlined from '@mui/icons-material/CampaignOutlined'
import ChatOutlined from '@mui/icons-material/ChatOutlined'
import ChecklistOutlined from '@mui/icons-material/ChecklistOutlined'
import ContactPageOutlined from '@mui/icons-material/ContactPageOutlined'
import ElectricMeterOutlined from '@mui/icons-material/ElectricMeterOutlined'
import GavelOutlined from '@mui/icons-material/GavelOutlined'
import GroupOutlined from '@mui/icons-material/GroupOutlined'
import HandymanOutlined from '@mui/icons-material/HandymanOutlined'
import HealthAndSafetyOutlined from '@mui/icons-material/HealthAndSafetyOutlined'
import HistoryOutlined from '@mui/icons-material/HistoryOutlined'
import Inventory2Outlined from '@mui/icons-material/Inventory2Outlined'
import KitchenOutlined from '@mui/icons-material/KitchenOutlined'
import LocalParkingOutlined from '@mui/icons-material/LocalParkingOutlined'
import MarkEmailUnreadOutlined from '@mui/icons-material/MarkEmailUnreadOutlined'
import MeetingRoomOutlined from '@mui/icons-material/MeetingRoomOutlined'
import NightShelterOutlined from '@mui/icons-material/NightShelterOutlined'
import NotificationsNoneOutlined from '@mui/icons-material/NotificationsNoneOutlined'
import PersonAddOutlined from '@mui/icons-material/PersonAddOutlined'
import PersonSearchOutlined from '@mui/icons-material/PersonSearchOutlined'
import PointOfSaleOutlined from '@mui/icons-material/PointOfSaleOutlined'
import PrintOutlined from '@mui/icons-material/PrintOutlined'
import QrCode2 from '@mui/icons-material/QrCode2'
import ReceiptLongOutlined from '@mui/icons-material/ReceiptLongOutlined'
import SavingsOutlined from '@mui/icons-material/SavingsOutlined'
import SettingsBackupRestore from '@mui/icons-material/SettingsBackupRestore'
import SettingsOutlined from '@mui/icons-material/SettingsOutlined'
import ShieldOutlined from '@mui/icons-material/ShieldOutlined'
import StorefrontOutlined from '@mui/icons-material/StorefrontOutlined'
import SupportAgentOutlined from '@mui/icons-material/SupportAgentOutlined'
import Sync from '@mui/icons-material/Sync'
import SystemUpdateOutlined from '@mui/icons-material/SystemUpdateOutlined'
import TimerOutlined from '@mui/icons-material/TimerOutlined'
import TuneOutlined from '@mui/icons-material/TuneOutlined'
import UploadFileOutlined from '@mui/icons-material/UploadFileOutlined'
import ViewTimelineOutlined from '@mui/icons-material/ViewTimelineOutlined'
import type { SvgIcon } from '@mui/material'
import type { MenuIcon } from '../home-menu'

/**
 * The `Record` type keeps this table complete: a name added to `MenuIcon` without a line here does
 * not compile, nor does a line whose name is not in `MenuIcon`. The values are components, not
 * elements, so whoever draws one still chooses its size and colour. Two pictures serve two names
 * each: `fees` and `parking` share the parking sign, `profile` and `vacancy` share the shop front.
 * A name can therefore not be found back from its icon, and a change to one of such a pair leaves
 * the other as it is. The order of the lines has no effect on a lookup by name.
 */
export const menuIcons: Record<MenuIcon, typeof SvgIcon> = {
  rooms: MeetingRoomOutlined,
  addPerson: PersonAddOutlined,
  bills: ReceiptLongOutlined,
  meter: ElectricMeterOutlined,
  bell: NotificationsNoneOutlined,
  people: GroupOutlined,
  prospects: PersonSearchOutlined,
  bed: BedOutlined,
  cash: PointOfSaleOutlined,
  settings: SettingsOutlined,
  addRooms: AddHomeOutlined,
  fees: LocalParkingOutlined,
  building: ApartmentOutlined,
  addBuilding: AddBusinessOutlined,
  profile: StorefrontOutlined,
  qris: QrCode2,
  staff: BadgeOutlined,
  printer: PrintOutlined,
  rules: GavelOutlined,
  calendar: CalendarMonthOutlined,
  emergency: HealthAndSafetyOutlined,
  chat: ChatOutlined,
  timeline: ViewTimelineOutlined,
  sales: HistoryOutlined,
  repair: BuildOutlined,
  facilities: KitchenOutlined,
  handyman: HandymanOutlined,
  timer: TimerOutlined,
  shield: ShieldOutlined,
  parcels: Inventory2Outlined,
  sliders: TuneOutlined,
  announce: CampaignOutlined,
  import: UploadFileOutlined,
  report: BarChartOutlined,
  deposits: SavingsOutlined,
  residents: ContactPageOutlined,
  parking: LocalParkingOutlined,
  sync: Sync,
  vacancy: StorefrontOutlined,
  inbox: MarkEmailUnreadOutlined,
  proofs: ChecklistOutlined,
  guests: NightShelterOutlined,
  backup: SettingsBackupRestore,
  support: SupportAgentOutlined,
  update: SystemUpdateOutlined,
}
