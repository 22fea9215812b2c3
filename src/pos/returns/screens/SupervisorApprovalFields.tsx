import { Box, TextField, type TextFieldProps, Typography } from '@mui/material'
import { PinField } from '../../../ui/PinField'

interface SupervisorApprovalFieldsProps {
  /** Why somebody else has to agree. */
  lead: string
  /** `form.text('username', supervisorRule)` */
  username: TextFieldProps
  /** `form.secret('pin', supervisorRule)` */
  pin: TextFieldProps & { 'data-secret': true }
}

/** Both fields belong together: neither says anything without the other. */
export const supervisorRule = {
  check: (text: string) => !text.trim() && 'Isi username dan PIN supervisor',
}

/** A supervisor who stands by agrees on the phone of whoever asks. */
export const SupervisorApprovalFields = ({
  lead,
  username,
  pin,
}: SupervisorApprovalFieldsProps) => (
  <>
    <Box>
      <Typography sx={{ fontWeight: 600 }}>Persetujuan supervisor</Typography>
      <Typography variant="body2" color="textSecondary">
        {lead} Minta supervisor mengisi username dan PIN-nya di sini.
      </Typography>
    </Box>
    <TextField
      label="Username supervisor"
      autoComplete="off"
      slotProps={{
        htmlInput: {
          autoCapitalize: 'none',
          autoCorrect: 'off',
          spellCheck: false,
          'data-testid': 'supervisor-username',
        },
      }}
      {...username}
    />
    <PinField label="PIN supervisor" testId="supervisor-pin" {...pin} />
  </>
)

export const WITHOUT_RIGHT = 'Anda tidak punya hak batal/retur.'
