/*
 * Shows a large check mark above a title and a line of text, all centred, with both wordings left
 * to the caller.
 */
import TaskAlt from '@mui/icons-material/TaskAlt'
import { Box, Typography } from '@mui/material'

export const NoTickets = ({ title, text }: { title: string; text: string }) => (
  <Box sx={{ display: 'grid', justifyItems: 'center', gap: 1, p: 3, textAlign: 'center' }}>
    <TaskAlt color="primary" sx={{ fontSize: 48 }} />
    <Typography component="p" variant="subtitle1" sx={{ fontWeight: 600 }}>
      {title}
    </Typography>
    <Typography color="textSecondary">{text}</Typography>
  </Box>
)
