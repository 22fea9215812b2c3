import EventOutlined from '@mui/icons-material/EventOutlined'
import { Box, FormHelperText, Typography } from '@mui/material'
import type { Day } from '../values/days'
import type { CoreClient } from './core-connection'
import { FormDialog } from './FormDialog'
import { useForm } from './form'
import { DateFieldTile } from './inputs'

interface AskDayDialogProps {
  title: string
  label: string
  /** What is proposed. */
  startDay: Day
  /** How far back the calendar goes; a year when left out. */
  daysBack?: number
  /** What another day than the proposed one would do. */
  hint?: string
  save: (core: CoreClient, day: Day) => Promise<unknown>
  doneText: (day: Day) => string
  onClose: () => void
}

/** Asks for a day and saves with it. What the core refuses at "day" stands below it. */
export function AskDayDialog({
  title,
  label,
  startDay,
  daysBack,
  hint,
  save,
  doneText,
  onClose,
}: AskDayDialogProps) {
  const form = useForm(
    { day: startDay },
    {
      save: (core, { day }) => save(core, day),
      doneText: (_, { day }) => doneText(day),
      onSaved: onClose,
    },
  )
  const { error, helperText } = form.checked('day', false)
  return (
    <FormDialog form={form} title={title} submit="Simpan" testId="ask-ok" onClose={onClose}>
      <Box sx={{ mx: -2 }}>
        <DateFieldTile
          icon={EventOutlined}
          label={label}
          day={form.values.day}
          daysBack={daysBack}
          onChange={(day) => form.set({ day })}
          testId="ask-day"
        />
        {error && (
          <FormHelperText error sx={{ mx: 2 }}>
            {helperText}
          </FormHelperText>
        )}
      </Box>
      {hint && (
        <Typography variant="body2" color="textSecondary">
          {hint}
        </Typography>
      )}
    </FormDialog>
  )
}
