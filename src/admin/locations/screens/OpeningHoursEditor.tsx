/*
 * Edits a week of opening hours, one row for each day: the switch marks the day closed, and a tap
 * on the row opens a dialog for its times. The week belongs to the parent, and each change hands
 * it a whole new week through onChange. Only the day being edited and the times typed in the
 * dialog are kept here.
 */
import {
  Button,
  Dialog,
  DialogActions,
  DialogContent,
  DialogTitle,
  List,
  ListItem,
  ListItemButton,
  ListItemText,
  Stack,
  Switch,
  Typography,
} from '@mui/material'
import { useState } from 'react'
import { useBackToClose } from '../../../ui/back-to-close'
import { TimeField } from '../../../ui/inputs'
import {
  type DayHours,
  type DayKey,
  usualHours,
  type WeekHours,
  weekDays,
} from '../../../values/opening-hours'

interface OpeningHoursEditorProps {
  week: WeekHours
  onChange: (week: WeekHours) => void
}

export function OpeningHoursEditor({ week, onChange }: OpeningHoursEditorProps) {
  // undefined means that no day is being edited and no dialog is drawn.
  const [editedDay, setEditedDay] = useState<DayKey>()
  // Copies the week and replaces one day, so the other days and the parent's own object stay as
  // they are.
  const change = (day: DayKey, hours: DayHours) => onChange({ ...week, [day]: hours })
  return (
    <List disablePadding>
      {weekDays.map(({ key, name }) => {
        const hours = week[key]
        // A day without an entry counts as closed. Switching it on takes the times from
        // usualHours, while a closed day that has an entry gets its own earlier times back.
        const closed = hours?.closed ?? true
        return (
          <ListItem
            key={key}
            disablePadding
            sx={{ '& > .MuiListItemSecondaryAction-root': { right: 0 } }}
            data-testid={`hours-${key}`}
            secondaryAction={
              <Stack direction="row" sx={{ alignItems: 'center' }}>
                <Typography variant="body2" color="textSecondary" aria-hidden>
                  Libur
                </Typography>
                <Switch
                  checked={closed}
                  onChange={(_, closed) => change(key, { ...(hours ?? usualHours), closed })}
                  slotProps={{ input: { 'aria-label': `${name} libur` } }}
                />
              </Stack>
            }
          >
            <ListItemButton onClick={() => setEditedDay(key)} sx={{ px: 0 }}>
              <ListItemText
                primary={name}
                secondary={closed ? 'Libur' : `${hours?.open}–${hours?.close}`}
              />
            </ListItemButton>
          </ListItem>
        )
      })}
      {editedDay && (
        <DayHoursDialog
          day={weekDays.find(({ key }) => key === editedDay)?.name ?? ''}
          hours={week[editedDay] ?? usualHours}
          onChange={(hours) => change(editedDay, hours)}
          onClose={() => setEditedDay(undefined)}
        />
      )}
    </List>
  )
}

interface DayHoursDialogProps {
  day: string
  hours: DayHours
  onChange: (hours: DayHours) => void
  onClose: () => void
}

function DayHoursDialog({ day, hours, onChange, onClose }: DayHoursDialogProps) {
  // The props only give the first value. Typed times stay in the dialog until Pakai, so Batal
  // drops them.
  const [open, setOpen] = useState(hours.open)
  const [close, setClose] = useState(hours.close)
  useBackToClose(true, onClose)
  return (
    <Dialog open onClose={onClose} fullWidth maxWidth="xs">
      <DialogTitle>Jam buka {day}</DialogTitle>
      <DialogContent>
        <Stack spacing={3} sx={{ pt: 1 }}>
          <TimeField label="Buka" value={open} onChange={setOpen} testId="hours-open" />
          <TimeField label="Tutup" value={close} onChange={setClose} testId="hours-close" />
        </Stack>
      </DialogContent>
      <DialogActions>
        <Button onClick={onClose}>Batal</Button>
        <Button
          onClick={() => {
            // Setting times also opens the day: a day marked closed that is given 08:00 and 17:00
            // is open from then on.
            onChange({ open, close, closed: false })
            onClose()
          }}
          data-testid="hours-ok"
        >
          Pakai
        </Button>
      </DialogActions>
    </Dialog>
  )
}
