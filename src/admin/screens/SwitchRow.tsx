import { FormControlLabel, Switch, Typography } from '@mui/material'

interface SwitchRowProps {
  label: string
  hint?: string | undefined
  checked: boolean
  /** Without it the switch only shows. */
  onChange?: ((checked: boolean) => void) | undefined
  testId?: string
}

/** A choice that is on or off; the whole row can be tapped. */
export const SwitchRow = ({ label, hint, checked, onChange, testId }: SwitchRowProps) => (
  <FormControlLabel
    data-testid={testId}
    labelPlacement="start"
    disabled={!onChange}
    control={<Switch checked={checked} onChange={(_, next) => onChange?.(next)} />}
    label={
      <>
        <Typography>{label}</Typography>
        {hint && (
          <Typography variant="body2" color={onChange ? 'textSecondary' : 'inherit'}>
            {hint}
          </Typography>
        )}
      </>
    }
    sx={{ m: 0, py: 0.5, minHeight: 56, justifyContent: 'space-between', gap: 2 }}
  />
)
