/*
 * Shows how accurate a GPS fix is, either as a short line in the success colour or as a warning
 * that says how to get a better one.
 */
import WarningAmber from '@mui/icons-material/WarningAmber'
import { Box, Typography } from '@mui/material'
import { formatAccuracyMetres, type GpsFix, isGoodGpsAccuracy } from '../gps-fix'

/** Whether the position is exact enough for a map. */
export function GpsFixCard({ fix: { accuracy } }: { fix: GpsFix }) {
  const metres = formatAccuracyMetres(accuracy)
  // Judged by the raw accuracy, not by the formatted metres, so the way the number is written
  // can't tip the choice.
  if (isGoodGpsAccuracy(accuracy)) {
    return (
      <Typography color="success" data-testid="gps-accuracy" sx={{ pt: 0.75, fontWeight: 600 }}>
        Dari GPS · {metres}
      </Typography>
    )
  }
  // The quoted "Coba lagi" is the label UseCurrentLocationButton has while `retry` is set; the two
  // must change together.
  return (
    <Box sx={{ display: 'flex', gap: 0.75, pt: 0.75, color: 'error.main' }}>
      <WarningAmber sx={{ fontSize: 20 }} />
      <Typography variant="body2" data-testid="gps-weak">
        Akurasi {metres} masih kurang tepat. Pindah ke dekat pintu toko, tunggu sebentar, lalu tekan
        "Coba lagi".
      </Typography>
    </Box>
  )
}
