/*
 * Draws the backup page: a status text, buttons to make a backup or restore from a picked file,
 * sections for export and import, and the backups on this phone. The page data comes from the core
 * and is handed to the inner component once loaded. Restoring from a picked file and from a listed
 * one share a single restore state, so either blocks the other, as well as making a new backup.
 */
import RestoreOutlined from '@mui/icons-material/RestoreOutlined'
import SaveOutlined from '@mui/icons-material/SaveOutlined'
import { Box, Button, Card, List, Typography } from '@mui/material'
import { pickFile } from '../../../platform/pickers'
import { useAction, useCore } from '../../../ui/core'
import { Loaded } from '../../../ui/Loaded'
import { Page } from '../../../ui/Page'
import { PaddedSectionTitle } from '../../../ui/rows'
import { ImportSection } from '../../import/screens/ImportSection'
import type { BackupPage } from '../backup-page'
import { BackupFileRow } from './BackupFileRow'
import { ExportSection } from './ExportSection'
import { useRestore } from './restore-action'
import { WorkingScreen } from './WorkingScreen'

/**
 * The route imports this module lazily, and React Router looks for an export called Component, so
 * the name has to stay.
 */
export function Component() {
  const page = useCore((core) => core.backups.page)
  return (
    <Page title="Backup & pulihkan" width={760}>
      <Loaded from={page}>{(shown) => <Backups {...shown} />}</Loaded>
    </Page>
  )
}

/**
 * For the demo store the text changes and the two backup buttons go away, while export depends on
 * mayManage alone. The pre-line style is what turns the newline before the last backup's time into
 * a line break.
 */
function Backups({ isDemo, mayManage, last, files }: BackupPage) {
  const make = useAction((core) => core.backups.make, 'Backup dibuat')
  const restore = useRestore()
  // restore.state is set from the first check until the restore ends or is declined, so waiting
  // for the user's confirmation counts as busy too.
  const isBusy = make.busy || restore.state !== undefined
  const pick = async () => {
    const file = await pickFile()
    // Picking may give no file, and then nothing starts. The restore takes a File here, while the
    // listed rows pass a file name.
    if (file) await restore.from(file)
  }
  return (
    <>
      <Typography sx={{ whiteSpace: 'pre-line' }} data-testid="backup-info">
        {isDemo
          ? 'Data Kos Contoh tidak dicadangkan. Kos Anda sendiri punya backup otomatis sekali sehari.'
          : 'Backup otomatis sekali sehari (14 terakhir disimpan di HP). Bagikan file backup ke Google Drive / WhatsApp secara rutin agar data aman bila HP hilang atau rusak.'}
        {last && `\nTerakhir: ${last}`}
      </Typography>
      {mayManage && !isDemo && (
        <Box sx={{ ...sideBySide, pt: 2 }}>
          <Button
            variant="contained"
            startIcon={<SaveOutlined />}
            disabled={isBusy}
            onClick={() => make.run()}
            data-testid="backup-now"
          >
            {make.busy ? 'Membuat backup…' : 'Backup sekarang'}
          </Button>
          <Button
            variant="outlined"
            startIcon={<RestoreOutlined />}
            disabled={isBusy}
            onClick={pick}
            data-testid="backup-restore-file"
          >
            {restore.state === 'checking' ? 'Memeriksa file…' : 'Pulihkan dari file'}
          </Button>
        </Box>
      )}
      {mayManage && <ExportSection />}
      <ImportSection />
      {files.length > 0 && (
        <section>
          <PaddedSectionTitle>File backup di HP ini</PaddedSectionTitle>
          <Card>
            <List disablePadding>
              {files.map((file) => (
                <BackupFileRow
                  key={file.name}
                  {...file}
                  disabled={isBusy}
                  onRestore={() => restore.from(file.name)}
                />
              ))}
            </List>
          </Card>
        </section>
      )}
      {restore.state === 'restoring' && (
        <WorkingScreen title="Memulihkan data">
          Jangan tutup aplikasi. Setelah selesai, aplikasi mulai lagi dengan isi backup.
        </WorkingScreen>
      )}
    </>
  )
}

/**
 * One column on narrow screens, two equal ones from 520px. It may stand below its use because it
 * is read only on rendering, after the module has loaded.
 */
const sideBySide = {
  display: 'grid',
  gap: 1.5,
  gridTemplateColumns: '1fr',
  '@media (min-width: 520px)': { gridTemplateColumns: '1fr 1fr' },
}
