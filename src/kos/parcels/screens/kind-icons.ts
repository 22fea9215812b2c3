/*
 * Gives each kind of parcel its icon, for the list, the parcel's own page and the intake form.
 */
import DescriptionOutlined from '@mui/icons-material/DescriptionOutlined'
import Inventory2Outlined from '@mui/icons-material/Inventory2Outlined'
import LocalCafeOutlined from '@mui/icons-material/LocalCafeOutlined'
import RestaurantOutlined from '@mui/icons-material/RestaurantOutlined'
import type { SvgIcon } from '@mui/material'

const icons: Record<string, typeof SvgIcon> = {
  MAKANAN: RestaurantOutlined,
  MINUMAN: LocalCafeOutlined,
  DOKUMEN: DescriptionOutlined,
}

/**
 * A kind without an entry gets the box, so a new kind needs no change here.
 */
export const parcelIcon = (kind: string) => icons[kind] ?? Inventory2Outlined
