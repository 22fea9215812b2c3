import ArrowBack from '@mui/icons-material/ArrowBack'
import Check from '@mui/icons-material/Check'
import {
  AppBar,
  Box,
  Button,
  Dialog,
  IconButton,
  TextField,
  Toolbar,
  Typography,
} from '@mui/material'
import { useId, useRef, useState } from 'react'
import { useBackToClose } from '../back-to-close'
import { MaxWidthBox } from '../layout'
import { showErrorSnack, showSnack } from '../snackbar'
import type { Signature, SignatureRequest } from './ask-signature'
import { SignaturePad } from './SignaturePad'
import { isUnsigned, pngOf, type Stroke } from './strokes'

interface SignaturePageProps extends SignatureRequest {
  open: boolean
  onAnswer: (signature?: Signature) => void
}

export function SignaturePage({ title, statement, name, open, onAnswer }: SignaturePageProps) {
  const [signer, setSigner] = useState(name)
  const [strokes, setStrokes] = useState<readonly Stroke[]>([])
  const canvas = useRef<HTMLCanvasElement>(null)
  const heading = useId()
  const leave = () => onAnswer()
  useBackToClose(open, leave)

  const agree = async () => {
    if (isUnsigned(strokes)) return showSnack('Minta penghuni tanda tangan dulu')
    try {
      onAnswer({ name: signer, png: await pngOf(canvas.current!) })
    } catch (error) {
      showErrorSnack(error)
    }
  }

  return (
    <Dialog
      open={open}
      fullScreen
      onClose={leave}
      aria-labelledby={heading}
      data-testid="sign-dialog"
      slotProps={{
        paper: { elevation: 0, sx: { border: 0, borderRadius: 0, bgcolor: 'background.default' } },
      }}
    >
      <AppBar position="sticky" color="transparent" elevation={0}>
        <Toolbar sx={{ gap: 1, px: { xs: 1 } }}>
          <IconButton aria-label="Kembali" onClick={leave}>
            <ArrowBack />
          </IconButton>
          <Typography variant="h6" component="h1" id={heading} sx={{ py: 1, lineHeight: 1.25 }}>
            {title}
          </Typography>
        </Toolbar>
      </AppBar>
      <Box sx={{ p: 2 }}>
        <MaxWidthBox width={720}>
          <Typography sx={{ mb: 1 }}>{statement}</Typography>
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
    </Dialog>
  )
}
