/*
 * Draws the customer's card inside the form from four ready texts: name, category, address and
 * hours. It computes and stores nothing, so it follows whatever `CustomerCard` the caller builds
 * on each render.
 */
import PlaceOutlined from '@mui/icons-material/PlaceOutlined'
import Schedule from '@mui/icons-material/Schedule'
import { Box, Card, CardContent, type SvgIcon, Typography } from '@mui/material'
import type { CustomerCard } from '../customer-card'

/** A building's card the way customers see it. */
export const CustomerCardPreview = ({ name, category, address, hours }: CustomerCard) => (
  <Card elevation={2} data-testid="pp-preview">
    <CardContent sx={{ '&:last-child': { pb: 2 } }}>
      <Typography variant="caption" component="h2" color="textSecondary">
        Pratinjau kartu pelanggan
      </Typography>
      <Typography sx={{ fontWeight: 700, overflowWrap: 'anywhere' }}>{name}</Typography>
      <Typography color="primary" gutterBottom>
        {category}
      </Typography>
      <CardLine icon={PlaceOutlined}>{address}</CardLine>
      <CardLine icon={Schedule}>{hours}</CardLine>
    </CardContent>
  </Card>
)

/**
 * The prop is renamed to `Icon` because JSX takes a lower-case tag for an HTML element. `minWidth:
 * 0` lets the text shrink inside the flex row, so that a long address wraps instead of pushing the
 * card wider.
 */
const CardLine = ({ icon: Icon, children }: { icon: typeof SvgIcon; children: string }) => (
  <Box sx={{ display: 'flex', gap: 1, mt: 0.5 }}>
    <Icon color="action" sx={{ fontSize: 18, mt: '1px' }} />
    <Typography variant="body2" sx={{ minWidth: 0, overflowWrap: 'anywhere' }}>
      {children}
    </Typography>
  </Box>
)
