import { Alert, AlertTitle, Button } from '@mui/material'
import { Link } from 'react-router'

/** There are no more copies, although nearly all may still look well. */
export const DamagedDataCard = () => (
  <Alert severity="error" sx={{ mb: 1.5 }} data-testid="home-damaged">
    <AlertTitle>Sebagian data di HP ini rusak</AlertTitle>
    Backup harian tidak bisa dibuat lagi. Segera pulihkan data dari backup terakhir.
    <Button size="small" component={Link} to="/cadangan" sx={{ mt: 1, ml: -0.5 }}>
      Lihat backup
    </Button>
  </Alert>
)
