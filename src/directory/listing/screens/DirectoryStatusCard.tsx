/*
 * Turns a ready `DirectoryStatus` into a card: a headline with an icon, the public address with a
 * share button, the warnings, a push text and at most one button that leads on. It decides nothing
 * about the status itself; colours and icon hang on `isShown`, and the other parts appear only
 * when the status brings them.
 */
import CheckCircle from '@mui/icons-material/CheckCircle'
import Schedule from '@mui/icons-material/Schedule'
import Share from '@mui/icons-material/Share'
import { Box, Button, Card, CardContent, Typography } from '@mui/material'
import { Link } from 'react-router'
import { shareText } from '../../../platform/share'
import { accountPaths } from '../../../sync/owner-account/screens/account-paths'
import { atMostLines } from '../../../ui/at-most-lines'
import type { DirectoryStatus } from '../../push/push-status'

/**
 * The keys are the values that `leadsTo` may have. A new value there needs a path and a label
 * here, or the lookup below finds nothing to link to.
 */
const ways = {
  ownerAccount: { path: accountPaths.account, label: 'Sambungkan akun pemilik' },
  sync: { path: '/sinkronisasi', label: 'Buka sinkronisasi' },
}

/** Whether the building is online, at which address, and what stands in the way. */
export function DirectoryStatusCard({ status }: { status: DirectoryStatus }) {
  // `url` and `isShown` are judged apart, so an address can be shared while the card still has its
  // waiting look. The text of a warning is also its React key, so no two in one status may be the
  // same.
  const { url, title, isShown, warnings, text, leadsTo } = status
  // Stays empty when the status leads nowhere, and then no button is drawn.
  const way = leadsTo && ways[leadsTo]
  return (
    <Card data-testid="pp-status" sx={isShown ? { bgcolor: 'secondaryContainer.main' } : undefined}>
      <CardContent sx={{ display: 'grid', gap: 1, '&:last-child': { pb: 2 } }}>
        <Box sx={{ display: 'flex', gap: 1.5, color: isShown ? 'success.main' : undefined }}>
          {isShown ? <CheckCircle /> : <Schedule color="action" />}
          <Typography sx={{ fontWeight: isShown ? 600 : undefined }}>{title}</Typography>
        </Box>
        {url && (
          <>
            <Typography variant="body2" sx={{ overflowWrap: 'anywhere', ...atMostLines(2) }}>
              {url}
            </Typography>
            <Button
              variant="outlined"
              startIcon={<Share />}
              onClick={() => shareText(url)}
              data-testid="pp-share"
            >
              Bagikan
            </Button>
          </>
        )}
        {warnings.map((warning) => (
          <Typography key={warning} variant="body2" color="textSecondary">
            • {warning}
          </Typography>
        ))}
        {text && (
          <Typography variant="body2" data-testid="pp-push-status">
            {text}
          </Typography>
        )}
        {way && (
          <Button variant="outlined" component={Link} to={way.path} data-testid="pp-status-way">
            {way.label}
          </Button>
        )}
      </CardContent>
    </Card>
  )
}
