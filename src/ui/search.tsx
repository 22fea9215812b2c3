import Close from '@mui/icons-material/Close'
import Search from '@mui/icons-material/Search'
import { IconButton, InputAdornment, TextField } from '@mui/material'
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
    placeholder={label}
    value={value}
    onChange={({ target }) => onChange(target.value)}
    // What was found stands there already; the key puts the keyboard away.
    onKeyDown={({ key, target }) => key === 'Enter' && (target as HTMLElement).blur()}
    autoComplete="off"
    sx={{ containerType: 'inline-size', 'input::placeholder': { fontSize: sizeThatFits(label) } }}
    slotProps={{
      input: {
        startAdornment: (
          <InputAdornment position="start">
            <Search />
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

/** The icon, the margins and about half an em for each letter: no hint is cut. */
const sizeThatFits = (hint: string) => `min(1em, (100cqi - 68px) / ${hint.length / 2})`

/** While the next letter is searched, what was found before stays. */
export function useSearch<Args extends unknown[], Result>(
  pick: (core: CoreClient) => CoreCall<Args, Result>,
  ...args: Args
): UseQueryResult<Result> {
  const call = pick(useCoreClient())
  return useQuery({ ...coreQuery(call, ...args), placeholderData: keepPreviousData })
}
