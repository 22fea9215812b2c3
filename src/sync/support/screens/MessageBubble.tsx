/*
 * Draws one message of a report as a chat bubble, with the texts that report-views has already
 * worded.
 */
import { Box, Typography } from '@mui/material'
import type { ReportPage } from '../report-views'

/**
 * The team's messages stand at the start, the user's at the end in another colour. Line breaks in
 * the text are kept, long words wrap, and a null for pictures leaves that line out.
 */
export const MessageBubble = ({
  fromTeam,
  text,
  pictures,
  time,
}: ReportPage['messages'][number]) => (
  <Box
    data-testid="support-message"
    sx={{
      alignSelf: fromTeam ? 'start' : 'end',
      maxWidth: '86%',
      px: 2,
      py: 1,
      borderRadius: '16px',
      bgcolor: fromTeam ? 'action.hover' : 'secondaryContainer.main',
      color: fromTeam ? 'text.primary' : 'secondaryContainer.contrastText',
    }}
  >
    <Typography variant="caption" component="p" sx={{ fontWeight: 700 }}>
      {fromTeam ? 'Tim Dravio' : 'Anda'}
    </Typography>
    <Typography sx={{ whiteSpace: 'pre-line', overflowWrap: 'anywhere', userSelect: 'text' }}>
      {text}
    </Typography>
    {pictures && <Typography variant="body2">{pictures}</Typography>}
    <Typography variant="caption" component="p" sx={{ textAlign: 'right', opacity: 0.8 }}>
      {time}
    </Typography>
  </Box>
)
