import { Box, Typography } from '@mui/material'
import type { ReactNode } from 'react'

interface CheckedChoiceProps {
  name: string
  error: boolean
  helperText: string | false | undefined
  children?: ReactNode
}

/** A choice that is no field of its own: what was refused of it stands below, and is led to. */
export const CheckedChoice = ({ name, error, helperText, children }: CheckedChoiceProps) => (
  <Box>
    {children}
    <Typography
      component="output"
      variant="body2"
      color="error"
      tabIndex={-1}
      {...{ name }}
      data-testid={error ? `pp-error-${name}` : undefined}
      sx={{ display: 'block', outline: 'none', '&:not(:empty)': { pt: 1 } }}
    >
      {error && helperText}
    </Typography>
  </Box>
)
