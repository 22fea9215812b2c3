/*
 * Builds 200 rooms and their stays once, when the module loads, and shows them as a grid or as a
 * list. Both forms share the same period, so switching keeps the days in view.
 */
import { useState } from 'react'
import { addDays } from '../../values/days'
import { OptionChips } from '../OptionChips'
import { showSnack } from '../snackbar'
import { PeriodBar } from '../timeline/PeriodBar'
import { TimelineGrid } from '../timeline/TimelineGrid'
import { TimelineList } from '../timeline/TimelineList'

/**
 * Fixed, so that the sample looks the same on whatever day it is opened.
 */
const today = '2026-03-05'
const names = ['Sari Dewi', 'Budi', 'Maria Magdalena Wijayakusuma', 'Agus']
const statuses = ['CHECKED_IN', 'CHECKED_OUT', 'BOOKED', 'HELD', 'BLOCKED']
/**
 * Twenty rooms to a floor: index 0 gives 101, 19 gives 120, 20 gives 201 and 199 gives 1020.
 */
const rows = Array.from({ length: 200 }, (_, index) => ({
  id: `${index}`,
  code: `${101 + (index % 20) + 100 * Math.floor(index / 20)}`,
  typeName: index % 3 ? 'Standar' : null,
}))
/**
 * Rooms get three, two, one or no stays in turn. Room 0 has 5 to 8 March, 11 to 15 March and 14
 * March to 3 April.
 */
const stays = rows.flatMap(({ id }, index) =>
  [0, 6, 9].slice(index % 4).map((start, place) => {
    const from = addDays(today, start - (index % 7))
    return {
      id: `${id}-${start}`,
      rowId: id,
      from,
      to: addDays(from, [3, 4, 20][place]!),
      label: names[(index + place) % names.length]!,
      status: statuses[(index + place) % statuses.length]!,
    }
  }),
)

/** As many rooms as a large house has, to feel how it scrolls. */
export function GalleryTimeline() {
  const [form, setForm] = useState('Papan')
  const [days, setDays] = useState(14)
  const [firstDay, setFirstDay] = useState(today)
  const period = {
    firstDay,
    days,
    // Moves by a whole period: 14 days back from 5 March is 19 February.
    onPrevious: () => setFirstDay(addDays(firstDay, -days)),
    onNext: () => setFirstDay(addDays(firstDay, days)),
  }
  // HELD and BLOCKED have stays but no label here.
  const shown = {
    ...period,
    rows,
    stays,
    statusLabels: { BOOKED: 'Dipesan', CHECKED_IN: 'Terisi', CHECKED_OUT: 'Akan keluar' },
    onStayClick: showSnack,
    onDayClick: (rowId: string, day: string) => showSnack(`${rowId} ${day}`),
  }
  return (
    <>
      <OptionChips
        options={['Papan', 'Daftar'].map((label) => ({ value: label, label }))}
        value={form}
        onChange={setForm}
      />
      <OptionChips
        options={[7, 14].map((count) => ({ value: count, label: `${count} hari` }))}
        value={days}
        onChange={setDays}
      />
      {form === 'Papan' ? (
        <TimelineGrid {...shown} today={today} />
      ) : (
        <>
          <PeriodBar {...period} />
          <TimelineList {...shown} />
        </>
      )}
    </>
  )
}
