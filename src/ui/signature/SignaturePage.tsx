/*
 * Shows a statement, lets the signer correct the name and sign, and answers with the name and a
 * PNG of the canvas. Name and strokes live here, while SignaturePad draws into the canvas whose
 * ref it is handed. Leaving answers with nothing.
 */
import Check from '@mui/icons-material/Check'
import { Box, Button, TextField, Typography } from '@mui/material'
import { useRef, useState } from 'react'
import { MaxWidthBox } from '../layout'
import { PageDialog } from '../PageDialog'
import { showErrorSnack, showSnack } from '../snackbar'
import type { Signature, SignatureRequest } from './ask-signature'
import { SignaturePad } from './SignaturePad'
import { isUnsigned, pngOf, type Stroke } from './strokes'

interface SignaturePageProps extends SignatureRequest {
  open: boolean
  onAnswer: (signature?: Signature) => void
}

export function SignaturePage({ title, statement, name, open, onAnswer }: SignaturePageProps) {
  // The given name is just the starting value; a later change of the prop wouldn't reach the
  // field. A new signer therefore needs a new key.
  const [signer, setSigner] = useState(name)
  const [strokes, setStrokes] = useState<readonly Stroke[]>([])
  const canvas = useRef<HTMLCanvasElement>(null)
  const leave = () => onAnswer()

  const agree = async () => {
    // An unsigned pad brings up a message and the page stays open.
    if (isUnsigned(strokes)) return showSnack('Minta penghuni tanda tangan dulu')
    try {
      // The await inside the try lets a failed picture reach the catch below. No answer is given
      // then, and the strokes remain for another attempt.
      onAnswer({ name: signer, png: await pngOf(canvas.current!) })
    } catch (error) {
      showErrorSnack(error)
    }
  }

  return (
    <PageDialog title={title} open={open} onClose={leave} testId="sign-dialog">
      <Box sx={{ p: 2 }}>
        <MaxWidthBox width={720}>
          <Typography sx={{ mb: 2 }}>{statement}</Typography>
          <TextField
            label="Nama penghuni"
            value={signer}
            onChange={({ target }) => setSigner(target.value)}
            slotProps={{ htmlInput: { 'data-testid': 'sign-name' } }}
            sx={{ mb: 1.5 }}
          />
          <SignaturePad strokes={strokes} onChange={setStrokes} canvas={canvas} />
          <Button
            fullWidth
            variant="contained"
            startIcon={<Check />}
            onClick={agree}
            data-testid="sign-ok"
            sx={{ mt: 1 }}
          >
            Setuju
          </Button>
        </MaxWidthBox>
      </Box>
    </PageDialog>
  )
}
