import { Typography } from '@mui/material'
import type { UtilityRule } from '../utility-rules'

/** Below what rooms charge for electricity and water: who lives there has agreed on something else. */
export const NewPricesNote = () => (
  <Typography variant="body2" color="textSecondary" sx={{ pt: 2 }} data-testid="new-prices-note">
    Harga baru berlaku untuk penghuni baru. Penghuni yang sudah ada tetap memakai harga lama, juga
    saat memperpanjang. Ubah harganya di halaman kamarnya: Ganti cara listrik / air.
  </Typography>
)

interface ChangedPriceProps {
  isLivedIn: boolean
  before: UtilityRule | null
  now: UtilityRule | null
}

/** The same only once it matters. */
export const ChangedPriceNote = ({ isLivedIn, before, now }: ChangedPriceProps) =>
  isLivedIn && JSON.stringify(before) !== JSON.stringify(now) && <NewPricesNote />
