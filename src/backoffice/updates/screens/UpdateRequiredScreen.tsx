/*
 * Stands in the way of the app when its version is no longer supported, and offers what can still
 * be done: update, take a backup along, or write to the seller. The text and the people who may
 * make a backup are loaded separately from the core. Whoever was signed in is signed out on
 * arrival, so the way to the backups leads through the PIN dialog.
 */
import BackupOutlined from '@mui/icons-material/BackupOutlined'
import ChatOutlined from '@mui/icons-material/ChatOutlined'
import Download from '@mui/icons-material/Download'
import SystemUpdateOutlined from '@mui/icons-material/SystemUpdateOutlined'
import { Box, Button, Stack, Typography } from '@mui/material'
import { useEffect, useState } from 'react'
import { useNavigate } from 'react-router'
import { useCore, useCoreClient } from '../../../ui/core'
import { Loaded } from '../../../ui/Loaded'
import { openWhatsAppChat } from '../../../ui/whatsapp-chat'
import { appIdentity, supportWhatsApp } from '../../../values/identity'
import { CopyMakerDialog } from './CopyMakerDialog'
import { ReleaseNotes } from './OfferCard'

/** In place of every other first page, until the new version is there. */
export default function UpdateRequiredScreen() {
  const core = useCoreClient()
  const navigate = useNavigate()
  const required = useCore((core) => core.updates.required)
  // Until the list is there it counts as empty, and the backup button stays hidden. It also stays
  // hidden when nobody may make a backup, as the dialog would have no name to offer.
  const { data: makers = [] } = useCore((core) => core.updates.copyMakers)
  const [isAsking, setAsking] = useState(false)
  // Who comes back from the copies leaves them closed behind them.
  useEffect(() => void core.signIn.signOut(), [core])
  // The page changes first and the installation is not waited for: it reports through the shared
  // update state, not to this screen, which is left by then.
  const update = () => {
    navigate('/pembaruan')
    void core.updates.install()
  }
  // The dialog stands beside `Loaded`, not inside it, so it depends only on `isAsking` and not on
  // the loading of the text.
  return (
    <Box
      component="main"
      sx={{ minHeight: '100dvh', display: 'grid', alignContent: 'center', p: 3 }}
    >
      <Loaded from={required}>
        {({ text, notes }) => (
          <Stack spacing={2} sx={{ maxWidth: 560, width: '100%', mx: 'auto' }}>
            <SystemUpdateOutlined color="primary" sx={{ fontSize: 64, alignSelf: 'center' }} />
            <Typography variant="h5" component="h1" sx={{ textAlign: 'center' }}>
              Aplikasi perlu diperbarui
            </Typography>
            <Typography sx={{ whiteSpace: 'pre-line' }}>{text}</Typography>
            {notes && <ReleaseNotes>{notes}</ReleaseNotes>}
            <Button
              variant="contained"
              startIcon={<Download />}
              onClick={update}
              data-testid="update-now"
            >
              Perbarui sekarang
            </Button>
            {makers.length > 0 && (
              <Button
                variant="outlined"
                startIcon={<BackupOutlined />}
                onClick={() => setAsking(true)}
                data-testid="update-backup"
              >
                Backup & bagikan data
              </Button>
            )}
            <Button startIcon={<ChatOutlined />} onClick={writeToSeller}>
              Hubungi penjual
            </Button>
          </Stack>
        )}
      </Loaded>
      {isAsking && <CopyMakerDialog makers={makers} onClose={() => setAsking(false)} />}
    </Box>
  )
}

/**
 * Defined below the component, which is fine because it is first read when the screen is drawn,
 * after the whole module has run.
 */
const writeToSeller = () =>
  openWhatsAppChat(
    supportWhatsApp,
    `Halo, aplikasi ${appIdentity.productName} saya perlu diperbarui.`,
  )
