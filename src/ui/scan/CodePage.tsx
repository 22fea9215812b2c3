/*
 * A page that takes one code from whichever source delivers first: the camera, a hand scanner that
 * types like a keyboard, or the text field. All three end in the same onAnswer. The sources are
 * mounted only while the page is open, so their clean-up runs as soon as it closes.
 */
import Check from '@mui/icons-material/Check'
import { Box, IconButton, InputAdornment, TextField } from '@mui/material'
import { type FormEvent, useEffect, useState } from 'react'
import { PageDialog } from '../PageDialog'
import { clearSnacks } from '../snackbar'
import type { CodeRequest } from './ask-code'
import { CameraView } from './CameraView'
import { useKeyboardScanner } from './keyboard-scanner'

interface CodePageProps extends CodeRequest {
  open: boolean
  /**
   * Called without a code when the user leaves.
   */
  onAnswer: (code?: string) => void
}

export function CodePage({ title, formats, open, onAnswer }: CodePageProps) {
  // The wrapper keeps whatever the dialog passes to its close handler from being taken for a code.
  const leave = () => onAnswer()
  // A message would lie over the field.
  useEffect(clearSnacks, [])
  // The sources hang on open themselves rather than on the dialog, so camera and key listener
  // don't outlast the answer while the dialog is still rendered.
  return (
    <PageDialog title={title} open={open} onClose={leave} testId="scan-dialog">
      {open && <CodeSources formats={formats} onCode={onAnswer} />}
    </PageDialog>
  )
}

interface CodeSourcesProps {
  formats: CodeRequest['formats']
  onCode: (code: string) => void
}

function CodeSources({ formats, onCode }: CodeSourcesProps) {
  const [typed, setTyped] = useState('')
  // Works only while no text field has the focus. With the caret in the field below, a scanner's
  // keys land there as ordinary text and its Enter submits the form.
  useKeyboardScanner(onCode)
  const submit = (event: FormEvent) => {
    // Without this the browser would submit the form itself and reload the page.
    event.preventDefault()
    const code = typed.trim()
    // Blank input is ignored and the page stays open; " AB1 " is answered as "AB1".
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
