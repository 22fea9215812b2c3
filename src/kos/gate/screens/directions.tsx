/*
 * Fixes how the two directions look and draws the pair of buttons for choosing one. The buttons
 * take label, icon and colour from directionLooks, which other parts of the gate screens use as
 * well, so a change there shows in all of them. The choice is held by the parent; a tap is only
 * reported through onChange.
 */
import Login from '@mui/icons-material/Login'
import Logout from '@mui/icons-material/Logout'
import { Button, Stack, type SvgIcon } from '@mui/material'
import type { Direction } from '../gate-events'

/** Out is orange and in is green wherever the gate book is shown. */
export const directionLooks: Record<
  Direction,
  { label: string; icon: typeof SvgIcon; color: string }
> = {
  KELUAR: { label: 'Keluar', icon: Logout, color: '#C2410C' },
  MASUK: { label: 'Masuk', icon: Login, color: '#047857' },
}

interface GateDirectionButtonsProps {
  chosen: Direction | undefined
  onChange: (direction: Direction) => void
  /** Begins the test id of each button. */
  testId: string
}

/** Large enough to be hit at night. */
export const GateDirectionButtons = ({ chosen, onChange, testId }: GateDirectionButtonsProps) => (
  <Stack direction="row" spacing={1}>
    {(['KELUAR', 'MASUK'] as const).map((direction) => {
      // The icon gets a capital letter because JSX takes a lowercase tag for a built-in element.
      const { label, icon: Icon, color } = directionLooks[direction]
      // Before a choice both buttons have full colour; afterwards the other one fades to 0.35 but
      // can still be tapped. The hover colour repeats the normal one, as the theme would otherwise
      // put its own there.
      return (
        <Button
          key={direction}
          variant="contained"
          startIcon={<Icon />}
          aria-pressed={direction === chosen}
          onClick={() => onChange(direction)}
          data-testid={`${testId}-${direction}`}
          sx={{
            flex: 1,
            minHeight: 64,
            fontSize: 20,
            fontWeight: 800,
            color: '#fff',
            bgcolor: color,
            opacity: chosen && direction !== chosen ? 0.35 : 1,
            '&:hover': { bgcolor: color },
          }}
        >
          {label}
        </Button>
      )
    })}
  </Stack>
)
