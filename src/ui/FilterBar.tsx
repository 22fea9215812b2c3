import { Box } from '@mui/material'
import { useLayoutEffect, useRef } from 'react'
import { ChoiceChip } from './ChoiceChip'

interface FilterBarProps<Value extends string | number> {
  options: readonly { value: Value; label: string }[]
  value: Value
  onChange: (value: Value) => void
  /** Begins the test id of each chip. */
  testId: string
}

/** What a list shows, in one line that scrolls sideways. */
export function FilterBar<Value extends string | number>(props: FilterBarProps<Value>) {
  const { options, value: chosen, onChange, testId } = props
  const bar = useRef<HTMLDivElement>(null)
  // A link and the way back from another page may open a filter that lies out of sight.
  useLayoutEffect(() => {
    const chip = bar.current?.querySelector<HTMLElement>('[aria-pressed=true]')
    if (!chip || !bar.current) return
    const isInSight = chip.offsetLeft + chip.offsetWidth < bar.current.clientWidth
    if (!isInSight) bar.current.scrollTo({ left: chip.offsetLeft - 32 })
  }, [])
  return (
    <Box
      ref={bar}
      sx={{
        position: 'relative',
        display: 'flex',
        gap: 1,
        overflowX: 'auto',
        mx: -2,
        px: 2,
        // The ring around a chip that has the keyboard's focus needs room, too.
        mt: -1,
        py: 1,
      }}
    >
      {options.map(({ value, label }) => (
        <ChoiceChip
          key={value}
          label={label}
          chosen={value === chosen}
          onClick={() => onChange(value)}
          testId={`${testId}-${value}`}
        />
      ))}
    </Box>
  )
}
