import { TextField, type TextFieldProps } from '@mui/material'
import { AppError } from '../../../values/app-error'

/** How the other phones, and the numbers of documents, will call this one. */
export const DeviceCodeField = (field: TextFieldProps) => (
  <TextField
    label="Kode perangkat"
    autoComplete="off"
    slotProps={{
      htmlInput: {
        autoCapitalize: 'characters',
        spellCheck: false,
        maxLength: 4,
        style: { textTransform: 'uppercase' },
        'data-testid': 'device-code',
      },
    }}
    {...field}
  />
)

/** What is wrong with the code is said at its field, "deviceCode". */
export function refusedCode(error: unknown): never {
  const isAboutCode =
    error instanceof AppError && ['VALIDATION', 'DEVICE_CODE_TAKEN'].includes(error.code)
  throw isAboutCode ? error.at('deviceCode') : error
}
