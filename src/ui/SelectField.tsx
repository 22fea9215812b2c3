import { TextField, type TextFieldProps } from '@mui/material'

type SelectFieldProps = TextFieldProps & {
  options: readonly { value: string; label: string }[]
  /** Asks for a choice while there is none; it can't be chosen itself. */
  prompt?: string
  testId?: string
}

/** One choice out of many, from the phone's own list. */
export const SelectField = ({ options, prompt, testId, ...field }: SelectFieldProps) => (
  <TextField
    {...field}
    select
    slotProps={{
      select: { native: true },
      inputLabel: { shrink: true },
      htmlInput: { 'data-testid': testId },
      // It says why the choice is fixed.
      formHelperText: { disabled: false },
    }}
  >
    {prompt && (
      <option value="" disabled>
        {prompt}
      </option>
    )}
    {options.map(({ value, label }) => (
      <option key={value} value={value}>
        {label}
      </option>
    ))}
  </TextField>
)
