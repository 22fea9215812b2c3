import ScheduleOutlined from '@mui/icons-material/ScheduleOutlined'
import { Box, Typography } from '@mui/material'

/** When the team answers. */
export const SupportHours = () => (
  <Box sx={{ display: 'flex', gap: 1.5, color: 'text.secondary' }} data-testid="support-team-hours">
    <ScheduleOutlined />
    <Typography variant="body2">
      Tim kami membalas Senin sampai Sabtu, 08.00 sampai 20.00 WIB. Laporan di luar jam itu dibalas
      di hari kerja berikutnya.
    </Typography>
  </Box>
)
