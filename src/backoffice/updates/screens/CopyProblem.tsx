/*
 * Shows why the copy of the data failed and offers two ways on, another try or an installation
 * without a copy.
 */
import { Alert, AlertTitle, Button, Stack } from '@mui/material'
import { useCoreClient } from '../../../ui/core'

/** The new version waits until somebody has said whether it may come without a copy of the data. */
export function CopyProblem({ text }: { text: string }) {
  // Both buttons start the whole installation again and differ only in `withoutCopy`, which skips
  // the copy. A package that still matches its size and hash is not downloaded twice.
  const { updates } = useCoreClient()
  return (
    <Alert severity="warning" data-testid="update-copy-problem">
      <AlertTitle>Backup sebelum memasang gagal</AlertTitle>
      {text}
      <br />
      Versi baru belum dipasang dan data Anda tidak berubah.
      <Stack spacing={1} sx={{ mt: 1.5 }}>
        <Button
          variant="contained"
          onClick={() => updates.install()}
          data-testid="update-copy-again"
        >
          Coba backup lagi
        </Button>
        <Button
          color="inherit"
          onClick={() => updates.install({ withoutCopy: true })}
          data-testid="update-without-copy"
        >
          Pasang tanpa backup
        </Button>
      </Stack>
    </Alert>
  )
}
