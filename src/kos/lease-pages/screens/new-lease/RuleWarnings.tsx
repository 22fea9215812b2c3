import { Alert, Box, TextField } from '@mui/material'
import type { LeaseForm } from './use-new-lease-form'

/** What the house rules say no to: the lease needs a reason then. */
export const RuleWarnings = ({ form }: { form: LeaseForm }) =>
  form.warnings.length > 0 && (
    <Box data-testid="lease-warnings" sx={{ pt: 1 }}>
      <Alert severity="warning" sx={{ mb: 2 }}>
        {form.warnings.map((warning) => (
          <div key={warning}>• {warning}</div>
        ))}
      </Alert>
      <TextField
        label="Alasan tetap lanjut"
        multiline
        slotProps={{ htmlInput: { 'data-testid': 'lease-reason', maxLength: 300 } }}
        {...form.text('warningReason', { check: (reason) => !reason.trim() && 'Isi alasannya' })}
      />
    </Box>
  )
