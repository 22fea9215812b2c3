import { TextField, type TextFieldProps } from '@mui/material'

type PinFieldProps = TextFieldProps & {
  /** From `form.secret(…)`, so that no PIN is kept with what else was typed. */
  'data-secret': true
  testId?: string
}

/** A PIN typed in a form: hidden, on the number keys. */
export const PinField = ({ testId, ...field }: PinFieldProps) => (
  <TextField
    type="password"
    autoComplete="new-password"
    slotProps={{
      // Above the field there is room for the whole of a long label.
      inputLabel: { shrink: true },
      htmlInput: { inputMode: 'numeric', maxLength: 8, 'data-testid': testId },
    }}
    {...field}
  />
)
