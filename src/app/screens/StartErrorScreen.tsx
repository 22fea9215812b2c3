import ReportProblemOutlined from '@mui/icons-material/ReportProblemOutlined'
import { Box, Button } from '@mui/material'
import { useState } from 'react'
import { MessageScreen } from '../../ui/MessageScreen'
import { TechnicalText } from '../../ui/TechnicalText'
import { errorText } from '../../values/app-error'
import { appIdentity } from '../../values/identity'

/** Nothing else runs yet, so this screen stands on its own. */
export function StartErrorScreen({ error }: { error: unknown }) {
  const [copied, setCopied] = useState(false)
  const details = [
    `${appIdentity.productName} ${appIdentity.version}`,
    errorText(error),
    error instanceof Error ? error.stack : undefined,
    navigator.userAgent,
  ]
    .filter(Boolean)
    .join('\n\n')
  const copy = async () => {
    await navigator.clipboard.writeText(details)
    setCopied(true)
  }
  return (
    <MessageScreen
      icon={ReportProblemOutlined}
      title="Aplikasi tidak bisa dibuka"
      text="Data Anda tetap tersimpan di HP ini. Coba muat ulang. Bila tetap gagal, salin keterangan di bawah dan kirim ke tim Dravio."
    >
      <Box sx={{ display: 'flex', gap: 1, flexWrap: 'wrap', justifyContent: 'center' }}>
        <Button variant="contained" onClick={() => location.reload()}>
          Muat ulang
        </Button>
        <Button variant="outlined" onClick={copy}>
          {copied ? 'Tersalin' : 'Salin keterangan'}
        </Button>
      </Box>
      <Box sx={{ maxWidth: 640, width: '100%', textAlign: 'left' }}>
        <TechnicalText>{details}</TechnicalText>
      </Box>
    </MessageScreen>
  )
}
