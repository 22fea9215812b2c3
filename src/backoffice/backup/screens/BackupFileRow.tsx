/*
 * Shows one backup as a list row with a menu button for sharing the file or restoring it. One
 * piece of state, the clicked button, decides both whether the menu is open and where it hangs.
 * Sharing is done here: the content is read from the core and handed on for sending. Restoring is
 * left to the parent through a callback, and the parent can also disable the button.
 */
import DescriptionOutlined from '@mui/icons-material/DescriptionOutlined'
import MoreVert from '@mui/icons-material/MoreVert'
import { Box, IconButton, Menu, MenuItem, Tooltip } from '@mui/material'
import { useState } from 'react'
import { useBackToClose } from '../../../ui/back-to-close'
import { useAction } from '../../../ui/core'
import { ListRow } from '../../../ui/ListRow'
import { sendFile } from '../../../ui/send-file'
import { appIdentity } from '../../../values/identity'

interface BackupFileRowProps {
  name: string
  size: string
  disabled: boolean
  onRestore: () => void
}

export function BackupFileRow({ name, size, disabled, onRestore }: BackupFileRowProps) {
  // Undefined means the menu is closed; an element means it is open and anchored to that element.
  const [button, setButton] = useState<HTMLElement>()
  const close = () => setButton(undefined)
  useBackToClose(button !== undefined, close)
  const share = useAction((core) => async () => {
    // The content is read only when sharing is chosen, so drawing a long list loads no file.
    // Reading and sending both fall within share.busy, which keeps the menu button disabled
    // meanwhile.
    const content = await core.backups.file(name)
    const file = { name, type: 'application/vnd.sqlite3', content }
    await sendFile(file, name, `Backup ${appIdentity.productName}`)
  })
  const entries = [
    { key: 'share', label: 'Bagikan file', run: share.run },
    { key: 'restore', label: 'Pulihkan', run: onRestore },
  ]
  return (
    <Box component="li" sx={{ display: 'flex', alignItems: 'center', pr: 1 }}>
      <ListRow
        inItem
        icon={DescriptionOutlined}
        title={<span style={{ overflowWrap: 'anywhere' }}>{name}</span>}
        details={size}
        testId={`backup-${name}`}
      />
      <Tooltip title="Pilihan backup">
        <IconButton
          aria-label={`Pilihan ${name}`}
          aria-haspopup="menu"
          disabled={disabled || share.busy}
          onClick={({ currentTarget }) => setButton(currentTarget)}
        >
          <MoreVert />
        </IconButton>
      </Tooltip>
      <Menu open={button !== undefined} anchorEl={button ?? null} onClose={close}>
        {entries.map(({ key, label, run }) => (
          <MenuItem
            key={key}
            sx={{ minHeight: 48 }}
            onClick={() => {
              // The menu closes before the action starts, so it doesn't stay open over whatever
              // the action shows, such as the question asked before a restore.
              close()
              void run()
            }}
            data-testid={`backup-${key}`}
          >
            {label}
          </MenuItem>
        ))}
      </Menu>
    </Box>
  )
}
