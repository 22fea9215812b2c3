import ArrowBack from '@mui/icons-material/ArrowBack'
import Check from '@mui/icons-material/Check'
import {
  AppBar,
  Box,
  Dialog,
  IconButton,
  InputAdornment,
  TextField,
  Toolbar,
  Typography,
} from '@mui/material'
import { type FormEvent, useEffect, useId, useState } from 'react'
import { useBackToClose } from '../back-to-close'
import { clearSnacks } from '../snackbar'
import type { CodeRequest } from './ask-code'
import { CameraView } from './CameraView'
import { useKeyboardScanner } from './keyboard-scanner'

interface CodePageProps extends CodeRequest {
  open: boolean
  onAnswer: (code?: string) => void
}

export function CodePage({ title, formats, open, onAnswer }: CodePageProps) {
  const heading = useId()
  const leave = () => onAnswer()
  useBackToClose(open, leave)
  // A message would lie over the field.
  useEffect(clearSnacks, [])
  return (
    <Dialog
      open={open}
      fullScreen
      onClose={leave}
      aria-labelledby={heading}
      data-testid="scan-dialog"
      slotProps={{
        paper: { elevation: 0, sx: { border: 0, borderRadius: 0, bgcolor: 'background.default' } },
      }}
    >
      <AppBar position="static" color="transparent" elevation={0}>
        <Toolbar sx={{ gap: 1, px: { xs: 1 } }}>
          <IconButton aria-label="Kembali" onClick={leave}>
            <ArrowBack />
          </IconButton>
          <Typography variant="h6" component="h1" id={heading} noWrap>
            {title}
          </Typography>
        </Toolbar>
      </AppBar>
      {open && <CodeSources formats={formats} onCode={onAnswer} />}
    </Dialog>
  )
}

interface CodeSourcesProps {
  formats: CodeRequest['formats']
  onCode: (code: string) => void
}

function CodeSources({ formats, onCode }: CodeSourcesProps) {
  const [typed, setTyped] = useState('')
  useKeyboardScanner(onCode)
  const submit = (event: FormEvent) => {
    event.preventDefault()
    const code = typed.trim()
    if (code) onCode(code)
  }
  return (
    <>
      <CameraView formats={formats} onCode={onCode} />
      <Box
        component="form"
        onSubmit={submit}
        sx={{ p: 2, pb: 'calc(16px + env(safe-area-inset-bottom))' }}
      >
        <TextField
          label="Ketik / scanner"
          value={typed}
          onChange={({ target }) => setTyped(target.value)}
          slotProps={{
            // Codes differ by their small letters, so the phone must not change any.
            htmlInput: {
              autoCapitalize: 'none',
              autoCorrect: 'off',
              autoComplete: 'off',
              spellCheck: false,
              enterKeyHint: 'done',
              'data-testid': 'scan-typed',
            },
            input: {
              endAdornment: (
                <InputAdornment position="end">
                  <IconButton
                    type="submit"
                    edge="end"
                    title="OK"
                    aria-label="OK"
                    data-testid="scan-ok"
                  >
                    <Check />
                  </IconButton>
                </InputAdornment>
              ),
            },
          }}
        />
      </Box>
    </>
  )
}
