/*
 * Gives a facility kind its icon, for the rows of facilities and of due checks alike.
 */
import CategoryOutlined from '@mui/icons-material/CategoryOutlined'
import DeleteOutlined from '@mui/icons-material/DeleteOutlined'
import FireExtinguisherOutlined from '@mui/icons-material/FireExtinguisherOutlined'
import KitchenOutlined from '@mui/icons-material/KitchenOutlined'
import LightbulbOutlined from '@mui/icons-material/LightbulbOutlined'
import LocalFireDepartmentOutlined from '@mui/icons-material/LocalFireDepartmentOutlined'
import LocalLaundryServiceOutlined from '@mui/icons-material/LocalLaundryServiceOutlined'
import VideocamOutlined from '@mui/icons-material/VideocamOutlined'
import Water from '@mui/icons-material/Water'
import WaterDropOutlined from '@mui/icons-material/WaterDropOutlined'
import Wifi from '@mui/icons-material/Wifi'
import type { SvgIcon } from '@mui/material'

/**
 * The keys are the codes of the kinds, in capitals. They are typed as plain strings, so the
 * compiler doesn't point out a kind that has no entry.
 */
const icons: Readonly<Record<string, typeof SvgIcon>> = {
  GAS: LocalFireDepartmentOutlined,
  GALON: WaterDropOutlined,
  APAR: FireExtinguisherOutlined,
  SAMPAH: DeleteOutlined,
  LAMPU: LightbulbOutlined,
  MESIN_CUCI: LocalLaundryServiceOutlined,
  POMPA: Water,
  WIFI: Wifi,
  CCTV: VideocamOutlined,
  KULKAS: KitchenOutlined,
}

/**
 * A kind without an entry gets the general category icon, so callers need no check for a missing
 * one.
 */
export const facilityKindIcon = (kind: string) => icons[kind] ?? CategoryOutlined
