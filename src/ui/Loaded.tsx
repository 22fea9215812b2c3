import { Box, Button, CircularProgress, type SvgIcon, Typography } from '@mui/material'
import type { UseQueryResult } from '@tanstack/react-query'
import { type ReactNode, useEffect, useState } from 'react'
import { errorText } from '../values/app-error'

/** Shows what was read, and before that, or when it failed, a page that says so. */
export function Loaded<T>({
  from,
  children,
}: {
  from: UseQueryResult<T>
  children: (value: T) => ReactNode
}) {
  // First, because what was read before may be what this person must not see any more.
  if (from.isError) return <ErrorMessage error={from.error} onRetry={() => from.refetch()} />
  if (from.data !== undefined) return children(from.data)
  return <LoadingMessage />
}

/** Reads take milliseconds: a spinner at once would only flicker. */
export function LoadingMessage({ label = 'Memuat…' }) {
  const [late, setLate] = useState(false)
  useEffect(() => {
    const timer = setTimeout(() => setLate(true), 300)
    return () => clearTimeout(timer)
  }, [])
  return (
    <Box role="status" sx={{ display: 'grid', justifyItems: 'center', gap: 2, py: 8 }}>
      {late && (
        <>
          <CircularProgress aria-hidden />
          <Typography color="textSecondary">{label}</Typography>
        </>
      )}
    </Box>
  )
}

export const ErrorMessage = ({ error, onRetry }: { error: unknown; onRetry?: () => void }) => (
  <Box role="alert" sx={{ display: 'grid', justifyItems: 'center', gap: 2, py: 8, px: 3 }}>
    <Typography color="error" sx={{ textAlign: 'center', overflowWrap: 'anywhere' }}>
      {errorText(error)}
    </Typography>
    {onRetry && <Button onClick={onRetry}>Coba lagi</Button>}
  </Box>
)

export const EmptyMessage = ({
  icon: Icon,
  children,
}: {
  icon?: typeof SvgIcon
  children: ReactNode
}) => (
  <Typography color="textSecondary" sx={{ m: 3, textAlign: 'center' }}>
    {Icon && <Icon sx={{ display: 'block', fontSize: 48, mx: 'auto', mb: 1.5 }} />}
    {children}
  </Typography>
)
