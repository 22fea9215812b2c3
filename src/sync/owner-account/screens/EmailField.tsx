/*
 * An e-mail input that offers a likely correction beneath itself. The text belongs to the form
 * around it: the suggestion is worked out anew from the current value on each render, and a press
 * hands it to onFix, which has to store it.
 */
import InfoOutlined from '@mui/icons-material/InfoOutlined'
import { Button, Stack, TextField, type TextFieldProps } from '@mui/material'
import { suggestEmailFix } from '../account-rules'

type EmailFieldProps = TextFieldProps & {
  /**
   * Narrowed to a string, as the text field's own type would let anything through and the
   * suggestion needs text.
   */
  value: string
  /** Takes the suggested address. */
  onFix: (email: string) => void
  testId: string
}

/** An address to which a letter goes: one mistyped letter, and it never arrives. */
export function EmailField({ onFix, testId, ...field }: EmailFieldProps) {
  const fix = suggestEmailFix(field.value)
  // The caller's props are spread last and win over the defaults, so passing slotProps would drop
  // the test id set here.
  return (
    <Stack sx={{ alignItems: 'flex-start' }}>
      <TextField
        type="email"
        autoComplete="email"
        placeholder="sari@contoh.id"
        slotProps={{ htmlInput: { autoCapitalize: 'none', 'data-testid': testId } }}
        {...field}
      />
      {fix && (
        <Button
          startIcon={<InfoOutlined />}
          onClick={() => onFix(fix)}
          sx={{ textAlign: 'left', overflowWrap: 'anywhere' }}
          data-testid={`${testId}-fix`}
        >
          Maksud Anda {fix}?
        </Button>
      )}
    </Stack>
  )
}
