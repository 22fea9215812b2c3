/*
 * Offers the two ways of recording cash as radio rows. The choice lives with the parent: a pick
 * only calls onChange, and the mark moves once a new value comes back.
 */
import { RadioGroup, Typography } from '@mui/material'
import type { CashMode } from '../../../pos/cash/kos-cash'
import { RadioRow } from '../../../ui/choice-rows'

interface CashModePickerProps {
  value: CashMode
  /**
   * The radio group reports a plain string that is cast to CashMode, so the value of every row
   * must be one of its modes.
   */
  onChange: (mode: CashMode) => void
  /**
   * When false, both rows are disabled and a line below says that only the owner may change this.
   */
  enabled: boolean
}

/** Whether staff count a drawer, or each simply holds what they took. */
export const CashModePicker = ({ value, onChange, enabled }: CashModePickerProps) => (
  <>
    <RadioGroup
      aria-label="Cara mencatat uang"
      value={value}
      onChange={(_, mode) => onChange(mode as CashMode)}
    >
      <RadioRow
        value="NO_SHIFT"
        label="Tanpa shift (Kas saya) · Paling mudah"
        hint="Uang tunai langsung tercatat di Kas saya tiap petugas, lalu disetor ke Pemilik."
        disabled={!enabled}
        testId="cash-mode-NO_SHIFT"
      />
      <RadioRow
        value="SHIFT"
        label="Dengan shift"
        hint="Petugas membuka shift dengan modal awal sebelum menerima uang dan menghitung uang saat tutup."
        disabled={!enabled}
        testId="cash-mode-SHIFT"
      />
    </RadioGroup>
    {!enabled && (
      <Typography variant="body2" color="textSecondary">
        Hanya Pemilik yang bisa mengganti cara mencatat uang.
      </Typography>
    )}
  </>
)
