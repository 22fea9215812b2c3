import { Typography } from '@mui/material'

export const TechnicalText = ({ children }: { children: string }) => (
  <Typography
    component="pre"
    data-testid="technical-detail"
    sx={{
      fontFamily: 'monospace',
      fontSize: 12,
      whiteSpace: 'pre-wrap',
      overflowWrap: 'anywhere',
      userSelect: 'text',
      my: 2,
    }}
  >
    {children}
  </Typography>
)
