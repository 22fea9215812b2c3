import AutoFixHigh from '@mui/icons-material/AutoFixHigh'
import MeetingRoomOutlined from '@mui/icons-material/MeetingRoomOutlined'
import { Box, Button, Card, Typography } from '@mui/material'
import { Link } from 'react-router'

/** For a house that has no rooms yet. */
export const SetUpCard = ({ text }: { text: string }) => (
  <Card sx={{ p: 2 }} data-testid="home-setup">
    <Box sx={{ display: 'flex', alignItems: 'center', gap: 1.5 }}>
      <AutoFixHigh color="primary" />
      <Typography component="h2" sx={{ fontWeight: 700 }}>
        Atur kos Anda, kira-kira 5 menit
      </Typography>
    </Box>
    <Typography variant="body2" color="textSecondary" sx={{ my: 1.5 }}>
      {text}
    </Typography>
    <Button
      fullWidth
      variant="contained"
      startIcon={<MeetingRoomOutlined />}
      component={Link}
      to="/atur-kos"
      data-testid="home-setup-go"
    >
      Atur kos
    </Button>
  </Card>
)
