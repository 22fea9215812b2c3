import { TextField, type TextFieldProps } from '@mui/material'

/** A PIN typed in a form: hidden, on the number keys. */
export const PinField = ({ testId, ...field }: TextFieldProps & { testId?: string }) => (
  <TextField
    type="password"
    autoComplete="new-password"
    slotProps={{ htmlInput: { inputMode: 'numeric', maxLength: 8, 'data-testid': testId } }}
    {...field}
  />
)
