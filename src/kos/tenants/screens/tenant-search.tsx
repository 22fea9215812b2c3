/*
 * Gives screens a search field for tenants and a hook that asks the core as the user types. The
 * field keeps no text itself: the caller owns the value and passes it on to the hook as an
 * argument.
 */
import Search from '@mui/icons-material/Search'
import { InputAdornment, TextField } from '@mui/material'
import { keepPreviousData, type UseQueryResult, useQuery } from '@tanstack/react-query'
import { coreQuery, useCoreClient } from '../../../ui/core'
import type { CoreCall, CoreClient } from '../../../ui/core-connection'

interface SearchFieldProps {
  value: string
  onChange: (typed: string) => void
  testId: string
}

export const TenantSearchField = ({ value, onChange, testId }: SearchFieldProps) => (
  <TextField
    type="search"
    placeholder="Cari nama, HP, atau kamar"
    value={value}
    onChange={({ target }) => onChange(target.value)}
    autoComplete="off"
    slotProps={{
      input: {
        startAdornment: (
          <InputAdornment position="start">
            <Search />
          </InputAdornment>
        ),
      },
      htmlInput: {
        'data-testid': testId,
        'aria-label': 'Cari nama, HP, atau kamar',
        enterKeyHint: 'search',
      },
    }}
  />
)

/** While the next letter is searched, what was found before stays. */
export function useSearch<Args extends unknown[], Result>(
  pick: (core: CoreClient) => CoreCall<Args, Result>,
  ...args: Args
): UseQueryResult<Result> {
  // The caller picks which call to make, and its arguments are typed from that call.
  const call = pick(useCoreClient())
  // Each new argument makes a new query, which has no data at first. Showing the previous result
  // meanwhile keeps the list from vanishing between letters; it may thus briefly belong to the
  // older text.
  return useQuery({ ...coreQuery(call, ...args), placeholderData: keepPreviousData })
}
