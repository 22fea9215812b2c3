import { InputAdornment, TextField, type TextFieldProps } from '@mui/material'

type MeterTextFieldProps = TextFieldProps & {
  /** "kWh" */
  unit?: string
  testId?: string
}

/** A meter's value in a form, on the phone's own keys; `parseTypedMeterValue` reads it. */
export const MeterTextField = ({ unit, testId, onChange, ...field }: MeterTextFieldProps) => (
  <TextField
    {...field}
    autoComplete="off"
    onFocus={({ target }) => target.select()}
    onChange={(event) => {
      event.target.value = event.target.value.replace(/[^\d.,]/g, '')
      onChange?.(event)
    }}
    slotProps={{
      input: { endAdornment: unit && <InputAdornment position="end">{unit}</InputAdornment> },
      htmlInput: { inputMode: 'decimal', maxLength: 13, 'data-testid': testId },
    }}
  />
)

/** For what `parseTypedMeterValue` can't read. */
export const meterValueProblem = 'Tulis seperti 2071,5 tanpa titik ribuan'
