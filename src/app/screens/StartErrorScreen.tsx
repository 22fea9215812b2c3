/*
 * Explains why the core could not start and offers what can still be done: reload, copy the
 * technical details, or restore a backup. A known AppError supplies its code and message, other
 * errors get general words. Only damaged data makes it ask the rescue for copies, and it draws
 * nothing until that answer is there, since both the text and the main button depend on it.
 */
import ReportProblemOutlined from '@mui/icons-material/ReportProblemOutlined'
import { Box, Button } from '@mui/material'
import { useEffect, useState } from 'react'
import { letNewVersionIn } from '../../platform/update'
import type { Rescue } from '../../ui/core-connection'
import { MessageScreen } from '../../ui/MessageScreen'
import { TechnicalText } from '../../ui/TechnicalText'
import { AppError, errorText } from '../../values/app-error'
import { appIdentity } from '../../values/identity'
import { DamagedDataCopies } from './DamagedDataCopies'

/**
 * Keyed by AppError code. A code without an entry, or an error that is no AppError, falls back to
 * the general title.
 */
const titles: Record<string, string | undefined> = {
  STORAGE_FULL: 'Penyimpanan HP penuh',
  CORE_ENDED: 'Aplikasi terhenti',
  NEWER_DATA: 'Versi baru diperlukan',
  DATA_DAMAGED: 'Data di HP ini rusak',
}

/** Nothing else runs yet, so this screen stands on its own. */
export function StartErrorScreen({ error, rescue }: { error: unknown; rescue?: Rescue }) {
  const [copied, setCopied] = useState(false)
  const [copies, setCopies] = useState<Awaited<ReturnType<Rescue['copies']>>>()
  // A newer version may well know how to open it.
  useEffect(letNewVersionIn, [])
  const known = error instanceof AppError ? error : undefined
  const isDamaged = known?.code === 'DATA_DAMAGED'
  useEffect(() => {
    // A failed listing counts as no copies. Without that, copies would stay undefined and the
    // screen would remain blank for good.
    if (isDamaged) rescue?.copies().then(setCopies, () => setCopies([]))
  }, [isDamaged, rescue])
  // What it says depends on them.
  if (isDamaged && rescue && !copies) return null
  // An empty list is not enough, because DamagedDataCopies needs a first copy to preselect.
  const canRestore = rescue && copies && copies.length > 0
  // Known errors give their code and details, others their text and stack. The filter drops
  // whatever is absent, so no empty paragraphs are left between the parts.
  const details = [
    `${appIdentity.productName} ${appIdentity.version}`,
    ...(known
      ? [known.code, known.details]
      : [errorText(error), error instanceof Error && error.stack]),
    navigator.userAgent,
  ]
    .filter(Boolean)
    .join('\n\n')
  const copy = async () => {
    await navigator.clipboard.writeText(details)
    // Set after the write has resolved, so the button does not claim a copy that was not made.
    setCopied(true)
  }
  return (
    <MessageScreen
      icon={ReportProblemOutlined}
      title={titles[known?.code ?? ''] ?? 'Aplikasi tidak bisa dibuka'}
      text={
        canRestore
          ? 'Pilih backup untuk melanjutkan. Yang dicatat sesudah backup itu perlu dicatat lagi. Bila memakai sinkronisasi, nyalakan lagi sesudahnya. Data yang rusak tetap disimpan.'
          : (known?.message ??
            'Data Anda tetap tersimpan di HP ini. Coba muat ulang. Bila tetap gagal, salin keterangan di bawah dan kirim ke tim Dravio.')
      }
    >
      {canRestore && <DamagedDataCopies copies={copies} restore={rescue.restore} />}
      <Box sx={{ display: 'flex', gap: 1, flexWrap: 'wrap', justifyContent: 'center' }}>
        <Button variant={canRestore ? 'outlined' : 'contained'} onClick={() => location.reload()}>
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
