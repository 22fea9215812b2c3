import Close from '@mui/icons-material/Close'
import Search from '@mui/icons-material/Search'
import { Box, IconButton, InputAdornment, TextField } from '@mui/material'
import { keepPreviousData, type UseQueryResult, useQuery } from '@tanstack/react-query'
import { coreQuery, useCoreClient } from './core'
import type { CoreCall, CoreClient } from './core-connection'

export interface SearchFieldProps {
  /** What can be found here: "Cari nama, HP, atau kamar" */
  label: string
  value: string
  onChange: (typed: string) => void
  testId: string
  /** Opened by a tap: its letters can be typed at once. */
  autoFocus?: boolean
}

export const SearchField = ({ label, value, onChange, testId, autoFocus }: SearchFieldProps) => (
  <TextField
    autoFocus={autoFocus}
    value={value}
    onChange={({ target }) => onChange(target.value)}
    // What was found stands there already; the key puts the keyboard away.
    onKeyDown={({ key, target }) => key === 'Enter' && (target as HTMLElement).blur()}
    autoComplete="off"
    sx={{ containerType: 'inline-size' }}
    slotProps={{
      input: {
        startAdornment: (
          <InputAdornment position="start">
            <Search />
            {!value && <Hint>{label}</Hint>}
          </InputAdornment>
        ),
        endAdornment: value && (
          <IconButton aria-label="Kosongkan pencarian" edge="end" onClick={() => onChange('')}>
            <Close />
          </IconButton>
        ),
      },
      htmlInput: { 'data-testid': testId, 'aria-label': label, enterKeyHint: 'search' },
    }}
  />
)

/** A placeholder that takes a second line rather than be cut. */
const Hint = ({ children }: { children: string }) => (
  <Box
    aria-hidden
    sx={{
      position: 'absolute',
      inset: '0 14px 0 calc(22px + 1.5rem)',
      display: 'grid',
      alignItems: 'center',
      pointerEvents: 'none',
      // About half an em for each letter, and some room for a line that breaks early.
      fontSize: `min(1rem, (100cqi - 36px - 1.5rem) * 3.2 / ${children.length})`,
      lineHeight: 1.2,
      whiteSpace: 'normal',
      color: 'text.secondary',
    }}
  >
    {children}
  </Box>
)

/** While the next letter is searched, what was found before stays. */
export function useSearch<Args extends unknown[], Result>(
  pick: (core: CoreClient) => CoreCall<Args, Result>,
  ...args: Args
): UseQueryResult<Result> {
  const call = pick(useCoreClient())
  return useQuery({ ...coreQuery(call, ...args), placeholderData: keepPreviousData })
}
