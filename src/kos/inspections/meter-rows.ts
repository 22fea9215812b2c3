import type { MeterKind } from '../charges/meter-readings'
import { parseMeterValue } from '../meters/meter-values'
import type { Utility } from '../settings/utility-rules'

interface MeterRow {
  code: string
  label: string
  meter: MeterKind
  /** Read in a room whose electricity or water is paid for in that way. */
  utility: Utility
  mode: string
}

export const meterRows: readonly MeterRow[] = [
  {
    code: 'meter_listrik',
    label: 'Angka meteran listrik (kWh)',
    meter: 'LISTRIK',
    utility: 'electricity',
    mode: 'SUBMETER',
  },
  {
    code: 'token_kwh',
    label: 'Sisa token listrik (kWh)',
    meter: 'TOKEN_KWH',
    utility: 'electricity',
    mode: 'TOKEN',
  },
  {
    code: 'meter_air',
    label: 'Angka meteran air (m³)',
    meter: 'AIR',
    utility: 'water',
    mode: 'METERAN',
  },
]

/** undefined: the row is about a thing, not about a meter. */
export const meterOfRow = ({ code }: { code: string }) =>
  meterRows.find((row) => row.code === code)?.meter

/**
 * "2.750,5" → 2750500 thousandths; null when it is no value of a meter. A dot that can't group
 * thousands, as in "12.5", is the comma of a keyboard that has none.
 */
export function parseMeterInput(typed: string): number | null {
  const text = typed.trim()
  const isGrouped = /^[1-9]\d{0,2}(\.\d{3})+(,|$)/.test(text)
  return parseMeterValue(isGrouped ? text.replaceAll('.', '') : text.replace('.', ','))
}
