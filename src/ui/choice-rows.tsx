import { FormControlLabel, Radio, Switch, Typography } from '@mui/material'

interface ChoiceRowProps {
  label: string
  hint?: string | undefined
  testId?: string
}

interface SwitchRowProps extends ChoiceRowProps {
  checked: boolean
  /** Without it the switch only shows. */
  onChange?: ((checked: boolean) => void) | undefined
}

/** A choice that is on or off; the whole row can be tapped. */
export const SwitchRow = ({ label, hint, checked, onChange, testId }: SwitchRowProps) => (
  <FormControlLabel
    data-testid={testId}
    labelPlacement="start"
    {...(!onChange && { disabled: true })}
    control={<Switch checked={checked} onChange={(_, next) => onChange?.(next)} />}
    label={<LabelWithHint label={label} hint={hint} />}
    sx={{ m: 0, py: 0.5, minHeight: 56, justifyContent: 'space-between', gap: 2 }}
  />
)

/** One of the choices in a `RadioGroup`. */
export const RadioRow = ({
  value,
  label,
  hint,
  disabled = false,
  testId,
}: ChoiceRowProps & { value: string; disabled?: boolean }) => (
  <FormControlLabel
    value={value}
    disabled={disabled}
    data-testid={testId}
    control={<Radio />}
    label={<LabelWithHint label={label} hint={hint} />}
    sx={{
      minHeight: 48,
      py: 0.5,
      // Beside two lines the button stands level with the first.
      ...(hint && { '.MuiRadio-root': { alignSelf: 'flex-start', mt: -1 } }),
    }}
  />
)

const LabelWithHint = ({ label, hint }: Pick<ChoiceRowProps, 'label' | 'hint'>) => (
  <>
    <Typography>{label}</Typography>
    {hint && (
      <Typography variant="body2" sx={{ opacity: 0.8 }}>
        {hint}
      </Typography>
    )}
  </>
)
