/*
 * Tells the user of a phone with sync off either what stands in the way or what a backup would
 * bring. A hindrance takes the place of the button: its text comes from hindranceTexts, and a
 * missing owner account also brings up OwnerAccountCard. Otherwise the button opens
 * SwitchOnDialog, which stays until its onClose clears the state.
 */
import CloudUploadOutlined from '@mui/icons-material/CloudUploadOutlined'
import { Button, Typography } from '@mui/material'
import { type ReactNode, useState } from 'react'
import { OwnerAccountCard } from '../../owner-account/screens/OwnerAccountCard'
import type { SyncHindrance, SyncPage } from '../sync-page'
import { SwitchOnDialog } from './SwitchOnDialog'

/** While this phone shares nothing: what would come of it, and the way there. */
export function SwitchOn({ hindrance, deviceCode }: SyncPage) {
  // Holds the dialog element itself, so an open dialog keeps the deviceCode it was opened with
  // even if the page loads again meanwhile.
  const [dialog, setDialog] = useState<ReactNode>()
  const ask = () =>
    setDialog(<SwitchOnDialog knownCode={deviceCode} onClose={() => setDialog(undefined)} />)
  if (hindrance) {
    return (
      <>
        <Typography color="textSecondary">{hindranceTexts[hindrance]}</Typography>
        {hindrance === 'ACCOUNT' && <OwnerAccountCard />}
      </>
    )
  }
  // A code that is already known means the phone was in sync before, so the text speaks of what is
  // no longer backed up.
  return (
    <>
      <Typography color="textSecondary">
        {deviceCode
          ? 'Yang dicatat di HP ini sekarang tidak tercadang dan tidak terlihat di HP lain.'
          : 'Data kos hanya ada di HP ini. Cadangkan ke server supaya tetap aman bila HP hilang, dan HP lain bisa bergabung ke kos yang sama.'}
      </Typography>
      <Button
        variant="contained"
        startIcon={<CloudUploadOutlined />}
        onClick={ask}
        data-testid="sync-enable"
      >
        Cadangkan ke server
      </Button>
      {dialog}
    </>
  )
}

/**
 * Being a Record over SyncHindrance, it does not compile until a new hindrance has its text here.
 */
const hindranceTexts: Record<SyncHindrance, string> = {
  SAMPLE: 'Kos Contoh hanya ada di HP ini dan tidak dikirim ke mana pun.',
  RIGHT: 'Data kos hanya ada di HP ini. Pemilik atau admin bisa mencadangkannya ke server.',
  ACCOUNT:
    'Data kos hanya ada di HP ini. Untuk mencadangkannya ke server, sambungkan akun pemilik dulu.',
  OWNER:
    'Data kos hanya ada di HP ini. Untuk mencadangkannya ke server, minta pemilik masuk ke aplikasi di HP ini dan menyambungkan akun pemilik.',
}
