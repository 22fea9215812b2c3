/*
 * Renders a password input that starts out masked and, unless `staysHidden` is set, carries a
 * button that switches between masked and plain text. One local flag drives the input type, the
 * icon and the button's label together.
 */
import Visibility from '@mui/icons-material/Visibility'
import VisibilityOff from '@mui/icons-material/VisibilityOff'
import { IconButton, InputAdornment, TextField, type TextFieldProps, Tooltip } from '@mui/material'
import { useState } from 'react'

type PasswordFieldProps = TextFieldProps & {
  /** From `form.secret(…)`, so that no password is kept with what else was typed. */
  'data-secret': true
  testId?: string
  /** Without the button that shows it. */
  staysHidden?: boolean
}

/**
 * `field` is spread last, so a caller's `label` or `autoComplete` wins over the defaults here; a
 * `slotProps` from the caller would replace the whole object, button and test id included.
 */
export function PasswordField({ testId, staysHidden, ...field }: PasswordFieldProps) {
  const [isHidden, setHidden] = useState(true)
  // Names what a click will do, not the present state.
  const label = isHidden ? 'Lihat kata sandi' : 'Sembunyikan kata sandi'
  return (
    <TextField
      label="Kata sandi"
      type={isHidden ? 'password' : 'text'}
      autoComplete="current-password"
      slotProps={{
        htmlInput: { autoCapitalize: 'none', spellCheck: false, 'data-testid': testId },
        input: {
          endAdornment: !staysHidden && (
            <InputAdornment position="end">
              <Tooltip title={label}>
                <IconButton
                  edge="end"
                  aria-label={label}
                  onClick={() => setHidden(!isHidden)}
                  // The keyboard stays where somebody is typing.
                  onMouseDown={(event) => event.preventDefault()}
                >
                  {isHidden ? <Visibility /> : <VisibilityOff />}
                </IconButton>
              </Tooltip>
            </InputAdornment>
          ),
        },
      }}
      {...field}
    />
  )
}
