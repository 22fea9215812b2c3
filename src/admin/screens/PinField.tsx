import { TextField, type TextFieldProps } from '@mui/material'

/** A PIN typed in a form: hidden, on the number keys. */
export const PinField = (field: TextFieldProps) => (
  <TextField
    type="password"
    autoComplete="new-password"
    slotProps={{ htmlInput: { inputMode: 'numeric', maxLength: 8 } }}
    {...field}
  />
)
