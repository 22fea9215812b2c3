/*
 * Asks the core whether the sample is open and draws a strip with a way out only once the answer
 * is yes. The button runs the core's leaving action and stays disabled while that is busy, so a
 * second tap can't start it again.
 */
import { Box, Button, Typography } from '@mui/material'
import { useAction, useCore } from './core'

/** Says on the home that this is the sample store, and leads back. */
export function DemoBanner() {
  const isDemo = useCore((core) => core.app.isDemo)
  const leave = useAction((core) => core.app.leaveDemo)
  // Undefined until the first read is done, so nothing flashes up in a real store. The hooks stand
  // above this return because React needs them called in the same order each time.
  if (!isDemo.data) return null
  return (
    <Box
      data-testid="kos-sample-ribbon"
      sx={{
        display: 'flex',
        flexWrap: 'wrap',
        alignItems: 'center',
        columnGap: 1,
        pl: 2,
        pr: 1,
        mb: 2,
        borderRadius: 1,
        bgcolor: 'tertiaryContainer.main',
        color: 'tertiaryContainer.contrastText',
      }}
    >
      <Typography variant="body2" sx={{ flex: '1 1 7rem', py: 1 }}>
        Data contoh. Tidak tersimpan ke kos Anda.
      </Typography>
      <Button
        color="inherit"
        disabled={leave.busy}
        onClick={() => leave.run()}
        data-testid="kos-sample-exit"
        sx={{ ml: 'auto' }}
      >
        Keluar &amp; hapus contoh
      </Button>
    </Box>
  )
}
