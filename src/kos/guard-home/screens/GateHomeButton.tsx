import ShieldOutlined from '@mui/icons-material/ShieldOutlined'
import { Button } from '@mui/material'
import { Link } from 'react-router'

/** Found without looking: whoever comes through the gate does not wait. */
export const GateHomeButton = ({ label }: { label: string }) => (
  <Button
    fullWidth
    variant="contained"
    component={Link}
    to="/pos-jaga"
    startIcon={<ShieldOutlined sx={{ fontSize: '28px !important' }} />}
    sx={{ minHeight: 72, mb: 2, fontSize: 22, fontWeight: 700 }}
    data-testid="home-gate"
  >
    {label}
  </Button>
)
