/*
 * Collects a PIN from on-screen keys or a keyboard and hands it to onSubmit when OK is pressed.
 * The digits are held here and shown only as dots, with their count read out to screen readers.
 * The parent reports through busy that a PIN is being checked, which blocks new digits and a
 * second submit.
 */
import BackspaceOutlined from '@mui/icons-material/BackspaceOutlined'
import Check from '@mui/icons-material/Check'
import HourglassEmpty from '@mui/icons-material/HourglassEmpty'
import { Box, Button } from '@mui/material'
import { type ReactNode, useState } from 'react'
import { KeyPad } from '../../../ui/KeyPad'

/**
 * Also the least number of dots: two typed digits fill two of four, while six digits draw six.
 */
const MIN_DIGITS = 4
const MAX_DIGITS = 8

interface PinPadProps {
  onSubmit: (pin: string) => void
  busy: boolean
}

export function PinPad({ onSubmit, busy }: PinPadProps) {
  const [pin, setPin] = useState('')
  const type = (digit: string) => {
    // Digits beyond the eighth are cut off. The updater form counts quick taps in a row, even
    // before the next render.
    if (!busy) setPin((typed) => (typed + digit).slice(0, MAX_DIGITS))
  }
  const submit = () => {
    if (busy || pin.length < MIN_DIGITS) return
    // Empties the pad for the next try; pin still holds the typed digits in this call.
    setPin('')
    onSubmit(pin)
  }
  const key = (label: string, onClick: () => void, content: ReactNode = label) => (
    <Button key={label} aria-label={label} onClick={onClick} color="inherit">
      {content}
    </Button>
  )
  return (
    <Box
      onKeyDown={({ key: pressed }) => {
        if (/^\d$/.test(pressed)) type(pressed)
        if (pressed === 'Backspace') setPin((typed) => typed.slice(0, -1))
      }}
    >
      <Box
        role="status"
        aria-label={`PIN terisi ${pin.length} digit`}
        sx={{ display: 'flex', justifyContent: 'center', gap: 1.5, height: 40 }}
      >
        {Array.from({ length: Math.max(MIN_DIGITS, pin.length) }, (_, index) => (
          <Box
            // biome-ignore lint/suspicious/noArrayIndexKey: the dots are their places
            key={index}
            sx={{
              width: 16,
              height: 16,
              borderRadius: '50%',
              border: 2,
              borderColor: 'primary.main',
              bgcolor: index < pin.length ? 'primary.main' : 'transparent',
            }}
          />
        ))}
      </Box>
      <KeyPad tallest={64} gap={12} besideRem={11}>
        {['1', '2', '3', '4', '5', '6', '7', '8', '9'].map((digit) =>
          key(digit, () => type(digit)),
        )}
        {key('Hapus', () => setPin((typed) => typed.slice(0, -1)), <BackspaceOutlined />)}
        {key('0', () => type('0'))}
        {key('OK', submit, busy ? <HourglassEmpty /> : <Check color="primary" />)}
      </KeyPad>
    </Box>
  )
}
