import { RadioGroup, Stack, type TextFieldProps } from '@mui/material'
import { useRef } from 'react'
import { RadioRow } from '../../../ui/choice-rows'
import { useCore } from '../../../ui/core'
import { MoneyField } from '../../../ui/inputs'
import type { Utility, UtilityRule } from '../utility-rules'

interface UtilityRuleEditorProps {
  utility: Utility
  /** Nothing stands for no rule of its own. */
  value: UtilityRule | null
  onChange: (rule: UtilityRule | null) => void
  /** Names the choice of having none: "Ikut jenis kamar". */
  inherit?: string
  /** Of the first amount, where the form may refuse it. */
  checked?: Pick<TextFieldProps, 'name' | 'error' | 'helperText'>
}

type Amount = 'price_per_kwh_idr' | 'price_per_m3_idr' | 'fixed_idr' | 'amount_idr'

const amountsOf: Record<string, { key: Amount; label: string; testId?: string }[] | undefined> = {
  SUBMETER: [
    { key: 'price_per_kwh_idr', label: 'Harga per kWh', testId: 'electricity-kwh' },
    { key: 'fixed_idr', label: 'Biaya beban per bulan (boleh kosong)' },
  ],
  TETAP: [{ key: 'amount_idr', label: 'Biaya air per bulan', testId: 'water-fixed' }],
  METERAN: [{ key: 'price_per_m3_idr', label: 'Harga per m³', testId: 'water-m3' }],
}

const INHERIT = 'inherit'

/** How a room pays for electricity or water. */
export function UtilityRuleEditor({
  utility,
  value,
  onChange,
  inherit,
  checked,
}: UtilityRuleEditorProps) {
  const { data: modes } = useCore((core) => core.roomTypes.utilityModes)
  // What was typed for one choice is still there after a look at the others.
  const typed = useRef<UtilityRule>({})
  if (value) typed.current = value
  if (!modes) return null

  const choices = [
    ...(inherit ? [{ code: INHERIT, label: inherit }] : []),
    ...modes[utility].map(({ code, label }) => ({ code, label })),
  ]
  return (
    <Stack spacing={2}>
      <RadioGroup
        aria-label={utility === 'electricity' ? 'Listrik' : 'Air'}
        value={value ? (value.mode ?? 'TERMASUK') : INHERIT}
        onChange={(_, mode) => onChange(mode === INHERIT ? null : { ...typed.current, mode })}
      >
        {choices.map(({ code, label }) => (
          <RadioRow key={code} value={code} label={label} testId={`${utility}-${code}`} />
        ))}
      </RadioGroup>
      {value &&
        amountsOf[value.mode ?? '']?.map(({ key, ...field }, index) => (
          <MoneyField
            key={key}
            {...field}
            {...(index === 0 && checked)}
            value={value[key] ?? 0}
            onChange={(amount) => onChange({ ...value, [key]: amount })}
          />
        ))}
    </Stack>
  )
}
