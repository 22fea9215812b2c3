/*
 * Shows the typed value in large type above its own key pad and reports each key press as a
 * complete new text. It keeps no state: a press goes through pressMeterKey to the parent, whose
 * new text comes back as a prop and is formatted for display. The block sticks above the bottom
 * bar on screens that are high enough.
 */
import BackspaceOutlined from '@mui/icons-material/BackspaceOutlined'
import { Box, Button, Typography } from '@mui/material'
import { KeyPad } from '../../../ui/KeyPad'
import { unbroken } from '../../../ui/unbroken'
import { type MeterKey, meterKeys, pressMeterKey, shownMeterText } from '../meter-keypad'

interface MeterValueFieldProps {
  /** "kWh" */
  unitText: string
  /** What the meter showed before. */
  hint: string
  /**
   * The raw text that the keys work on; what is displayed is derived from it and never passed
   * back.
   */
  typed: string
  /**
   * Gets the whole text after the key, not the key itself.
   */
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
    // Not every browser can vibrate, hence the optional call; the key works without it.
    navigator.vibrate?.(10)
    // The rules for which key may follow which text lie in pressMeterKey, so a press isn't
    // filtered here.
    onChange(pressMeterKey(typed, key))
  }
  // Used for the screen, for the spoken label and for the font size, which drops once it has more
  // than 11 characters.
  const shown = shownMeterText(typed)
  return (
    <>
      <Typography variant="body2" color="textSecondary">
        {unbroken(hint)}
      </Typography>
      <Box sx={inReach}>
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
        <KeyPad tallest={56} gap={6} besideRem={25}>
          {meterKeys.map((key) => (
            <Button
              key={key}
              color="inherit"
              onClick={() => press(key)}
              aria-label={key === '⌫' ? 'Hapus' : undefined}
              data-testid={`meter-key-${key}`}
            >
              {key === '⌫' ? <BackspaceOutlined /> : key}
            </Button>
          ))}
        </KeyPad>
      </Box>
    </>
  )
}

/** Whatever stands above, also in large letters. On a phone that lies on its side it would hide the room. */
const inReach = {
  '@media (min-height: 440px)': { position: 'sticky' },
  bottom: 'var(--bottom-bar)',
  zIndex: 1,
  bgcolor: 'background.default',
} as const
