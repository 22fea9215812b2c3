/*
 * Draws the sticky strip at the bottom of the guard's screen and the parts meant for it: the
 * answer to the last tap, the choice of whom to list, and the search by name or room. Nothing here
 * records a passing or holds React state. Each part is drawn from its props and reports taps
 * through callbacks, so the parent decides what changes and passes the result back in. Labels and
 * colours of the filter come from whereLooks, which keeps them the same as on the tenant tiles.
 */
import DirectionsCar from '@mui/icons-material/DirectionsCar'
import Groups from '@mui/icons-material/Groups'
import Search from '@mui/icons-material/Search'
import TwoWheeler from '@mui/icons-material/TwoWheeler'
import { Box, Button, ButtonBase, Typography } from '@mui/material'
import { type ReactNode, useRef } from 'react'
import { gateTexts } from '../../../catalog/gate-texts'
import { useBottomEdge } from '../../../ui/bottom-edge'
import { SearchField } from '../../../ui/search'
import { fillPlaceholders } from '../../../values/texts'
import { directionLooks } from '../../gate/screens/directions'
import type { GuardPostView } from '../guard-post'
import type { PresenceState } from '../presence-list'
import type { Passing } from './passing'
import { whereLooks } from './TenantTile'

/** Within the thumb's reach: what the last tap did, and whom the post shows. */
export function PostBar({ children }: { children: ReactNode }) {
  // Gives useBottomEdge the bar's element. It is null until React has put the bar into the page,
  // so it can't be read during the first render.
  const bar = useRef<HTMLDivElement>(null)
  useBottomEdge(bar)
  return (
    <Box
      ref={bar}
      sx={{
        position: 'sticky',
        bottom: 0,
        zIndex: 'appBar',
        mx: -2,
        px: 2,
        pt: 0.5,
        pb: 'calc(8px + env(safe-area-inset-bottom))',
        bgcolor: 'background.default',
        borderTop: 1,
        borderColor: 'divider',
      }}
    >
      {children}
    </Box>
  )
}

/**
 * Both callbacks get back the same passing that is shown, so a tap on a button concerns the person
 * named in the text beside it.
 */
interface LastTapProps {
  passing: Passing | undefined
  /** Said while nobody passes. */
  idleText: string
  onUndo: (passing: Passing) => void
  onVehicle: (passing: Passing) => void
}

/** Has its own place, so that no message ever lies over the next person. */
export function LastTap({ passing, idleText, onUndo, onVehicle }: LastTapProps) {
  // With nobody passing, the empty object leaves all three undefined, so the checks below also
  // cover the idle case.
  const { text, direction, vehicle } = passing ?? {}
  // A passing without a direction has no icon and no undo button either. With a vehicle the
  // direction's icon gives way to the vehicle button, which carries an icon of its own.
  const Icon = direction && directionLooks[direction].icon
  // Every kind but 'MOBIL' gets the two-wheeler. That includes no vehicle at all, which does no
  // harm because the button is then not drawn.
  const VehicleIcon = vehicle?.kind === 'MOBIL' ? DirectionsCar : TwoWheeler
  return (
    <Box
      sx={{ display: 'flex', alignItems: 'center', gap: 1, minHeight: 60 }}
      role="status"
      // While people pass, nothing else is asked of the guard.
      data-begun={passing && ''}
    >
      {Icon && !vehicle && <Icon />}
      {passing ? (
        <Typography
          sx={{ flex: 1, minWidth: 0, fontWeight: 700, lineHeight: 1.2 }}
          data-testid="gate-toast-text"
        >
          {text}
        </Typography>
      ) : (
        <Typography variant="body2" color="textSecondary" data-testid="gate-today">
          {idleText}
        </Typography>
      )}
      {passing && vehicle && (
        <Button
          variant="outlined"
          startIcon={<VehicleIcon />}
          onClick={() => onVehicle(passing)}
          data-testid="gate-toast-vehicle"
          sx={{ minHeight: 48, px: 1, fontSize: '0.875rem', lineHeight: 1.2, maxWidth: '9rem' }}
        >
          <span>
            Bawa <span style={{ whiteSpace: 'nowrap' }}>{vehicle.plate}?</span>
          </span>
        </Button>
      )}
      {passing && direction && (
        <Button
          onClick={() => onUndo(passing)}
          data-testid="gate-undo"
          sx={{ px: 1, fontSize: '1rem' }}
        >
          Batal
        </Button>
      )}
    </Box>
  )
}

/**
 * Taken from the view's own type, so the two counts can't drift from what the post delivers.
 * NonNullable is needed because the view may have no post.
 */
interface StateFilterProps extends Pick<NonNullable<GuardPostView['post']>, 'inside' | 'outside'> {
  chosen: PresenceState
  onChoose: (state: PresenceState) => void
  onSearch: () => void
}

export function StateFilter({ inside, outside, chosen, onChoose, onSearch }: StateFilterProps) {
  // Built on each render because the signs of the first two are the current counts: 12 inside and
  // 3 outside show as "12" and "3", while ALL has an icon instead of a sum. "as const" keeps each
  // state a literal type, which onChoose needs; as plain strings they would not fit PresenceState.
  const choices = [
    { state: 'DI_DALAM', sign: inside, ...whereLooks.in },
    { state: 'DI_LUAR', sign: outside, ...whereLooks.out },
    { state: 'ALL', sign: <Groups />, label: 'Semua', color: 'primary.main' },
  ] as const
  return (
    <Box
      role="group"
      aria-label={fillPlaceholders(gateTexts.summary, { dalam: inside, luar: outside })}
      data-testid="gate-summary"
      sx={{ display: 'flex', gap: 1 }}
    >
      {choices.map(({ state, sign, label, color }) => (
        <ButtonBase
          key={state}
          aria-pressed={state === chosen}
          onClick={() => onChoose(state)}
          data-testid={`gate-filter-${state}`}
          sx={{
            ...choice,
            '&[aria-pressed=true]': {
              bgcolor: color,
              color: state === 'ALL' ? 'primary.contrastText' : '#fff',
            },
          }}
        >
          <Box component="span" sx={{ fontSize: '1.125rem', fontWeight: 800, lineHeight: 1.2 }}>
            {sign}
          </Box>
          {label}
        </ButtonBase>
      ))}
      <ButtonBase
        onClick={onSearch}
        aria-label="Cari nama atau kamar"
        data-testid="gate-search"
        sx={choice}
      >
        <Search />
        Cari
      </ButtonBase>
    </Box>
  )
}

/**
 * Shared by the three filters and the search button, so that all four get equal width and height.
 * The filters add their pressed colours after it.
 */
const choice = {
  flex: 1,
  minHeight: 56,
  display: 'flex',
  flexDirection: 'column',
  borderRadius: 1,
  border: 1,
  borderColor: 'outline',
  fontFamily: 'inherit',
  fontSize: '0.875rem',
  lineHeight: 1.2,
}

/**
 * The typed text belongs to the parent: each keystroke goes out through onType and comes back as
 * typed. Closing only calls onClose, so clearing the text is up to the parent.
 */
interface TenantSearchProps {
  typed: string
  onType: (typed: string) => void
  onClose: () => void
}

export const TenantSearch = ({ typed, onType, onClose }: TenantSearchProps) => (
  <Box sx={{ display: 'flex', gap: 1 }}>
    <SearchField
      label="Nama atau kamar"
      value={typed}
      onChange={onType}
      autoFocus
      testId="gate-search-typed"
    />
    <Button variant="outlined" onClick={onClose} data-testid="gate-search-close">
      Tutup
    </Button>
  </Box>
)
