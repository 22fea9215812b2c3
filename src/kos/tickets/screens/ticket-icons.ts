/*
 * Gives the icon that belongs to a ticket category, for the screens that show or offer one.
 */
import AcUnit from '@mui/icons-material/AcUnit'
import BuildOutlined from '@mui/icons-material/BuildOutlined'
import CleaningServicesOutlined from '@mui/icons-material/CleaningServicesOutlined'
import DoorFrontOutlined from '@mui/icons-material/DoorFrontOutlined'
import LightbulbOutlined from '@mui/icons-material/LightbulbOutlined'
import LocalFireDepartmentOutlined from '@mui/icons-material/LocalFireDepartmentOutlined'
import WaterDropOutlined from '@mui/icons-material/WaterDropOutlined'
import Wifi from '@mui/icons-material/Wifi'
import type { SvgIcon } from '@mui/material'

/**
 * Holds the components themselves, not drawn icons, so the caller can set colour and other props.
 */
const icons = new Map<string, typeof SvgIcon>([
  ['LAMPU', LightbulbOutlined],
  ['AC', AcUnit],
  ['AIR', WaterDropOutlined],
  ['PINTU', DoorFrontOutlined],
  ['WIFI', Wifi],
  ['KEBERSIHAN', CleaningServicesOutlined],
  ['GAS', LocalFireDepartmentOutlined],
])

/**
 * Takes any text: a category that is not in the map gets the tool icon, so the caller needs no
 * test for undefined.
 */
export const ticketCategoryIcon = (category: string) => icons.get(category) ?? BuildOutlined
