import BackspaceOutlined from '@mui/icons-material/BackspaceOutlined'
import { Box, Button, Typography } from '@mui/material'
import { type MeterKey, meterKeys, pressMeterKey, shownMeterText } from '../meter-keypad'

interface MeterValueFieldProps {
  /** "kWh" */
  unitText: string
  /** What the meter showed before. */
  hint: string
  typed: string
  onChange: (typed: string) => void
  /** What the typed value means. */
  warning: string | null
}

/** A value and its number keys, which stay in place while a whole round is typed. */
export function MeterValueField({
  unitText,
  hint,
  typed,
  onChange,
  warning,
}: MeterValueFieldProps) {
  const press = (key: MeterKey) => {
    navigator.vibrate?.(10)
    onChange(pressMeterKey(typed, key))
  }
  const shown = shownMeterText(typed)
  return (
    <Box>
      <Typography variant="body2" color="textSecondary">
        {hint}
      </Typography>
      <Box
        role="status"
        aria-label={`Angka meteran: ${shown} ${unitText}`}
        sx={{
          display: 'flex',
          alignItems: 'baseline',
          justifyContent: 'center',
          gap: 1,
          mt: 0.5,
          px: 2,
          border: 1,
          borderColor: 'outline',
          borderRadius: '12px',
        }}
      >
        <Typography
          data-testid="meter-value"
          sx={{
            fontSize: shown.length > 11 ? '1.5rem' : '2.125rem',
            lineHeight: '52px',
            fontWeight: 700,
            fontVariantNumeric: 'tabular-nums',
          }}
        >
          {shown}
        </Typography>
        <Typography color="textSecondary">{unitText}</Typography>
      </Box>
      <Typography
        data-testid={warning ? 'meter-preview' : undefined}
        sx={{ minHeight: '1.5em', textAlign: 'center', fontVariantNumeric: 'tabular-nums' }}
      >
        {warning}
      </Typography>
      <Box sx={{ display: 'grid', gridTemplateColumns: 'repeat(3, 1fr)', gap: 0.75 }}>
        {meterKeys.map((key) => (
          <Button
            key={key}
            color="inherit"
            onClick={() => press(key)}
            aria-label={key === '⌫' ? 'Hapus' : undefined}
            data-testid={`meter-key-${key}`}
            sx={{
              height: 56,
              '@media (max-height: 700px)': { height: 48 },
              fontSize: '1.5rem',
              bgcolor: 'action.hover',
              touchAction: 'manipulation',
            }}
          >
            {key === '⌫' ? <BackspaceOutlined /> : key}
          </Button>
        ))}
      </Box>
    </Box>
  )
}
