/*
 * Edits or adds a scheduled check. The form keeps month and date as two numbers, because each has
 * its own field, and `save` joins them into one `monthDay`. Which fields appear depends on
 * `every`: a weekday for weekly, a date for monthly, a date and a month for yearly. Dates are held
 * within the length of the month in three places: when shown, when the month changes and when
 * saved.
 */
import { Stack, TextField } from '@mui/material'
import { SwitchRow } from '../../../ui/choice-rows'
import { FormDialog } from '../../../ui/FormDialog'
import { required, useForm } from '../../../ui/form'
import { OptionChips } from '../../../ui/OptionChips'
import { SelectField } from '../../../ui/SelectField'
import { daysInMonth, monthYearText, weekdayNames } from '../../../values/days'
import type { FacilityPage, FacilityTaskRow } from '../facility-page'

interface TaskDialogProps {
  facilityId: string
  schedules: FacilityPage['schedules']
  /** Nothing adds a new one. */
  task: FacilityTaskRow | undefined
  onClose: () => void
}

/**
 * The start of a new task. All fields have a valid value from the beginning, also those hidden for
 * a weekly task, so switching the schedule finds something to show.
 */
const newTask: FacilityTaskRow['values'] = {
  title: '',
  every: 'WEEKLY',
  weekday: 1,
  month: 1,
  date: 1,
  photoRequired: false,
}

/**
 * Any leap year would do: a yearly task has no year, and February must offer the 29th.
 */
const LEAP_YEAR = 2028
const lastDateOf = (month: number) => daysInMonth(LEAP_YEAR, month)
/**
 * Takes the month names from `monthYearText` by keeping the first word, which drops the year. The
 * values count from 1, as `month` does.
 */
const months = Array.from({ length: 12 }, (_, index) => ({
  value: String(index + 1),
  label: monthYearText(`${LEAP_YEAR}-${String(index + 1).padStart(2, '0')}`).split(' ')[0]!,
}))
/**
 * Counts from 1, so the weekday 1 of a new task is the first name in `weekdayNames`.
 */
const weekdays = weekdayNames.map((label, index) => ({ value: String(index + 1), label }))
const datesTo = (last: number) =>
  Array.from({ length: last }, (_, index) => ({ value: `${index + 1}`, label: `${index + 1}` }))

export function TaskDialog({ facilityId, schedules, task, onClose }: TaskDialogProps) {
  const form = useForm(task?.values ?? newTask, {
    save: (core, { month, date, ...typed }) => {
      // Yearly packs both numbers into one: 5 March becomes 3 * 100 + 5 = 305. The date is capped
      // again here, since a date of 31 kept from a monthly schedule may meet February: 200 + 29 =
      // 229. For the other schedules it is the plain date.
      const monthDay =
        typed.every === 'YEARLY' ? month * 100 + Math.min(date, lastDateOf(month)) : date
      // `month` and `date` were taken out of `typed`, so only the joined value is sent. An
      // undefined id means a new task.
      return core.facilities.saveTask(facilityId, { ...typed, monthDay }, task?.id)
    },
    onSaved: onClose,
  })
  const { values, set } = form
  const { every, month, date } = values
  // Monthly offers all dates up to 31; yearly stops at the end of the chosen month. The field
  // shows the smaller of `date` and this, because a select needs a value that is among its
  // options. Switching back to monthly brings a kept 31 back into view.
  const lastDate = every === 'YEARLY' ? lastDateOf(month) : 31
  return (
    <FormDialog
      form={form}
      title={task ? 'Ubah tugas cek' : 'Tugas cek baru'}
      submit="Simpan"
      testId="ftask-ok"
      onClose={onClose}
    >
      <TextField
        label="Nama tugas"
        autoCapitalize="sentences"
        autoComplete="off"
        slotProps={{ htmlInput: { 'data-testid': 'ftask-title', maxLength: 80 } }}
        {...form.text('title', { check: required })}
      />
      <OptionChips
        options={schedules}
        value={every}
        onChange={(chosen) => set({ every: chosen })}
        testId="ftask-every"
      />
      {every === 'WEEKLY' && (
        <SelectField
          label="Hari"
          options={weekdays}
          value={String(values.weekday)}
          onChange={({ target }) => set({ weekday: Number(target.value) })}
          testId="ftask-weekday"
        />
      )}
      {(every === 'MONTHLY' || every === 'YEARLY') && (
        <Stack direction="row" spacing={1.5}>
          <SelectField
            label="Tanggal"
            options={datesTo(lastDate)}
            value={String(Math.min(date, lastDate))}
            onChange={({ target }) => set({ date: Number(target.value) })}
            testId="ftask-day"
            sx={{ flex: 1 }}
          />
          {every === 'YEARLY' && (
            <SelectField
              label="Bulan"
              options={months}
              value={String(month)}
              onChange={({ target }) => {
                const chosen = Number(target.value)
                // Both change in one step, so the date fits the new month at once: 31 with April
                // chosen becomes 30. Unlike the cap on display, this replaces the stored date, and
                // going back to a longer month doesn't restore it.
                set({ month: chosen, date: Math.min(date, lastDateOf(chosen)) })
              }}
              testId="ftask-month"
              sx={{ flex: 2 }}
            />
          )}
        </Stack>
      )}
      <SwitchRow
        label="Wajib foto"
        checked={values.photoRequired}
        onChange={(photoRequired) => set({ photoRequired })}
        testId="ftask-photo"
      />
    </FormDialog>
  )
}
