/*
 * Shows text with its own line breaks kept, breaks even long unbroken words to fit, and allows
 * selecting it.
 */
import { Typography } from '@mui/material'

export const TechnicalText = ({ children }: { children: string }) => (
  <Typography
    component="pre"
    data-testid="technical-detail"
    sx={{
      fontFamily: 'monospace',
      fontSize: '0.75rem',
      whiteSpace: 'pre-wrap',
      overflowWrap: 'anywhere',
      userSelect: 'text',
      my: 2,
    }}
  >
    {children}
  </Typography>
)
