/*
 * Form controls for money, counts, days and clock times, plus a card that shows one amount. The
 * parent owns the value: a control shows what it is given and hands a change back through
 * onChange. MoneyField also keeps the text being typed, since its parent stores a number, and
 * shows that text as long as both mean the same amount. The date row borrows its calendar from an
 * invisible native input, limited to a span of days around today, and the time field joins two
 * lists into one string.
 */
import EditCalendar from '@mui/icons-material/EditCalendar'
import {
  Box,
  Card,
  InputAdornment,
  ListItemButton,
  ListItemIcon,
  ListItemText,
  type SvgIcon,
  TextField,
  type TextFieldProps,
  Typography,
} from '@mui/material'
import { type FocusEvent, useRef, useState } from 'react'
import { addDays, type Day, localDay, shortDateText } from '../values/days'
import { amountOf, editAmount, groupDigits, rupiahText } from '../values/money'

/**
 * value and onChange are taken out of the TextField props because here they carry a number, not
 * text or an event. The remaining props are spread first, so an onFocus, onBlur or slotProps from
 * the caller is replaced by the field's own.
 */
interface MoneyFieldProps extends Omit<TextFieldProps, 'value' | 'onChange'> {
  /** 0 shows as an empty field. */
  value: number
  onChange: (amount: number) => void
  testId?: string
}

/** A tap on a number selects it, so that typing replaces it; a second tap sets the caret. */
const selectAll = ({ target }: FocusEvent<HTMLInputElement | HTMLTextAreaElement>) =>
  target.select()

/** Whole rupiah, grouped while they are typed. */
export function MoneyField({ value, onChange, testId, ...field }: MoneyFieldProps) {
  // The text as last edited. It is only a candidate for display; value decides whether it still
  // counts.
  const [typed, setTyped] = useState('')
  const stored = value === 0 ? '' : groupDigits(value)
  // The typed text wins while it means the same amount as value. Once the parent sets another
  // amount, say 7000 after 5000 was typed, the two differ and the stored amount is shown instead.
  const text = amountOf(typed) === value ? typed : stored
  return (
    <TextField
      {...field}
      value={text}
      onFocus={selectAll}
      onBlur={() => setTyped(typed && groupDigits(amountOf(typed)))}
      onChange={({ target }) => {
        // selectionEnd can be null, which becomes undefined so that editAmount sees a left-out
        // argument. It returns the new text together with the caret position that fits it.
        const edited = editAmount(target.value, target.selectionEnd ?? undefined)
        // Where React finds its text already, it leaves the caret alone.
        target.value = edited.text
        // Must come after the text is set, because assigning a new value to an input moves its
        // caret.
        target.setSelectionRange(edited.caret, edited.caret)
        setTyped(edited.text)
        // The amount is taken from the same text that was just kept, so typed and value agree once
        // the parent stores it.
        onChange(amountOf(edited.text))
      }}
      slotProps={{
        input: { startAdornment: <InputAdornment position="start">Rp</InputAdornment> },
        htmlInput: { inputMode: 'numeric', 'data-testid': testId },
      }}
    />
  )
}

/** A whole number that is counted, not paid: rooms, floors, months. */
export const DigitsField = ({
  onChange,
  testId,
  maxLength,
  ...field
}: TextFieldProps & { testId?: string; maxLength?: number }) => (
  <TextField
    {...field}
    onFocus={selectAll}
    onChange={(event) => {
      // The event's own input is changed before the caller's handler runs, so that handler reads
      // digits only: "12a3" arrives as "123". The result stays text, so leading zeros survive.
      event.target.value = event.target.value.replace(/\D/g, '')
      onChange?.(event)
    }}
    slotProps={{ htmlInput: { inputMode: 'numeric', maxLength, 'data-testid': testId } }}
  />
)

/**
 * The figure shrinks on very narrow screens: with a root font of 16px, 8vw drops below 1.25rem
 * once the screen is under 250px wide.
 */
export const MoneyFigureCard = ({ label, amount }: { label: string; amount: number }) => (
  <Card sx={{ px: 1.5, py: 1 }}>
    <Typography variant="caption" color="textSecondary">
      {label}
    </Typography>
    <Typography
      variant="h6"
      component="p"
      sx={{ fontSize: 'min(1.25rem, 8vw)', fontVariantNumeric: 'tabular-nums' }}
    >
      {rupiahText(amount)}
    </Typography>
  </Card>
)

/**
 * Both are counted in days from today; rangeAround puts 365 and 730 where one is left out.
 */
interface DayRange {
  daysBack?: number
  daysAhead?: number
}

/**
 * Gives the min and max attributes of the date input. A stored day earlier than the usual start
 * becomes the start itself: with daysBack 0 and a day from last week, min is that day, so the
 * stored value doesn't fall before its own range.
 */
function rangeAround(day: Day | null, { daysBack = 365, daysAhead = 730 }: DayRange) {
  const today = localDay(new Date())
  const first = addDays(today, -daysBack)
  return { min: day && day < first ? day : first, max: addDays(today, daysAhead) }
}

interface DateFieldTileProps extends DayRange {
  icon: typeof SvgIcon
  label: string
  day: Day | null
  /** While no day is chosen. */
  placeholder?: string
  /**
   * Not called when the date input is emptied, so the parent never receives an empty day from
   * here.
   */
  onChange: (day: Day) => void
  testId?: string
}

/** A stored day as a row; a tap opens the phone's own calendar. */
export function DateFieldTile({
  icon: Icon,
  label,
  day,
  placeholder,
  onChange,
  testId,
  ...range
}: DateFieldTileProps) {
  // The row calls showPicker on this input. Browsers allow that only in answer to a user's action,
  // so it has to stay in the click handler. The input itself takes no taps and no tab stop.
  const input = useRef<HTMLInputElement>(null)
  return (
    <Box sx={{ position: 'relative' }}>
      <ListItemButton onClick={() => input.current?.showPicker()}>
        <ListItemIcon>
          <Icon />
        </ListItemIcon>
        <ListItemText primary={label} secondary={(!day && placeholder) || shortDateText(day)} />
        <EditCalendar color="action" />
      </ListItemButton>
      <Box
        component="input"
        type="date"
        ref={input}
        aria-label={label}
        tabIndex={-1}
        data-testid={testId}
        value={day ?? ''}
        {...rangeAround(day, range)}
        onChange={({ target }: { target: HTMLInputElement }) =>
          target.value && onChange(target.value)
        }
        sx={{ position: 'absolute', bottom: 0, left: 16, opacity: 0, pointerEvents: 'none' }}
      />
    </Box>
  )
}

/**
 * Counts from zero with two digits: 24 gives "00" to "23".
 */
const twoDigits = (count: number) =>
  Array.from({ length: count }, (_, value) => String(value).padStart(2, '0'))
/**
 * The order matters: a list's index is also the place of its part in the time split at the colon.
 * The names end up in the aria labels and test ids.
 */
const timeParts = [
  { name: 'jam', choices: twoDigits(24) },
  { name: 'menit', choices: twoDigits(60) },
]

interface TimeFieldProps {
  label: string
  /** "08:30" */
  value: string
  /**
   * Gets the whole time, not just the part that changed.
   */
  onChange: (time: string) => void
  testId?: string
}

/** Hours and minutes from lists: always 24 hours, whatever clock the phone shows. */
export function TimeField({ label, value, onChange, testId }: TimeFieldProps) {
  // An empty value shows as 00:00, but the parent hears nothing until a list is changed. Choosing
  // minute 30 then gives "00:30". The change is made with parts.with, which copies the array.
  const parts = (value || '00:00').split(':')
  return (
    <Box role="group" aria-label={label} sx={{ display: 'flex', gap: 1 }}>
      {timeParts.map(({ name, choices }, index) => (
        <TextField
          key={name}
          select
          label={index === 0 ? label : undefined}
          value={parts[index] ?? '00'}
          onChange={({ target }) => onChange(parts.with(index, target.value).join(':'))}
          slotProps={{
            select: { native: true },
            htmlInput: {
              'aria-label': `${label}, ${name}`,
              'data-testid': testId && `${testId}-${name}`,
            },
          }}
        >
          {choices.map((choice) => (
            <option key={choice}>{choice}</option>
          ))}
        </TextField>
      ))}
    </Box>
  )
}
