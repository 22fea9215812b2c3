/*
 * Shows a text field with the regions found for it, and reports the one that is tapped. Text, hits
 * and messages live in a search state outside React; typing, retrying and choosing call its
 * methods, and each change renders the field again. The component itself adds only the scrolling
 * and the list keys.
 */
import LocationCity from '@mui/icons-material/LocationCity'
import Search from '@mui/icons-material/Search'
import {
  Box,
  Button,
  CircularProgress,
  InputAdornment,
  List,
  TextField,
  Typography,
} from '@mui/material'
import { useEffect, useRef, useState, useSyncExternalStore } from 'react'
import { useCoreClient } from '../../../ui/core'
import { ListRow } from '../../../ui/ListRow'
import { isIndonesiaCode } from '../../../values/country'
import { type RegionPick, smallestRegion } from '../region-pick'
import { RegionSearchState } from '../region-search-state'

interface RegionSearchFieldProps {
  /** Another country needs another field: give it the country as its `key`. */
  country: string | null | undefined
  onPick: (pick: RegionPick) => void
  testId: string
}

/**
 * Regions from the Indonesian file have '' as id, so `||` moves on to the code where `??` would
 * stop at the empty text. The label is the last resort.
 */
function keyOf(hit: RegionPick) {
  const { id, code } = smallestRegion(hit) ?? {}
  return id || code || hit.label
}

export function RegionSearchField({ country, onPick, testId }: RegionSearchFieldProps) {
  const { regions } = useCoreClient()
  // Made once per mount with the country of that moment; a later country would not reach it.
  const [state] = useState(() => new RegionSearchState(regions, country))
  const { text, hits, message, failed, busy } = useSyncExternalStore(
    state.subscribe,
    () => state.current,
  )
  const field = useRef<HTMLDivElement>(null)
  // The effect depends on this boolean, not on the hits: it scrolls when a list appears, not
  // whenever its content changes.
  const hasHits = hits.length > 0
  // They would appear behind the phone's keyboard.
  useEffect(() => {
    if (hasHits) field.current?.scrollIntoView({ block: 'start' })
  }, [hasHits])
  const pick = (hit: RegionPick) => {
    onPick(hit)
    // Empties the field and drops a running question, so a late answer cannot reopen the list.
    state.pick()
  }
  return (
    <Box ref={field} sx={{ scrollMarginTop: '8px' }}>
      <TextField
        label="Ketik kecamatan atau kota"
        placeholder={isIndonesiaCode(country) ? 'mis. Cibiru' : 'mis. Kuala Lumpur'}
        value={text}
        onChange={({ target }) => state.onQueryChanged(target.value)}
        autoComplete="off"
        slotProps={{
          input: {
            startAdornment: (
              <InputAdornment position="start">
                <Search />
              </InputAdornment>
            ),
            endAdornment: busy && <CircularProgress size={20} />,
          },
          htmlInput: { 'data-testid': testId, enterKeyHint: 'search' },
        }}
      />
      {message && (
        <Typography
          role="status"
          color={failed ? 'error' : 'textSecondary'}
          data-testid="pp-region-error"
          sx={{ px: 2, pt: 1 }}
        >
          {message}
        </Typography>
      )}
      {failed && <Button onClick={state.retry}>Coba lagi</Button>}
      {hasHits && (
        <List disablePadding>
          {hits.map((hit, index) => (
            <ListRow
              key={keyOf(hit)}
              icon={LocationCity}
              title={hit.label}
              onClick={() => pick(hit)}
              trailing={null}
              testId={`pp-region-hit-${index}`}
            />
          ))}
        </List>
      )}
    </Box>
  )
}
