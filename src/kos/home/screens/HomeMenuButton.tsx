/*
 * Opens a menu with the settings, the change of one's own PIN and the lock. The element that was
 * tapped is both the anchor and the open state, so the two can't disagree. Each action closes the
 * menu before it does its work.
 */
import MoreVert from '@mui/icons-material/MoreVert'
import { IconButton, Menu, MenuItem, Tooltip } from '@mui/material'
import { type ReactNode, useState } from 'react'
import { Link } from 'react-router'
import { useBackToClose } from '../../../ui/back-to-close'
import { useAction } from '../../../ui/core'

export function HomeMenuButton() {
  const signOut = useAction((core) => core.signIn.signOut)
  const [button, setButton] = useState<HTMLElement>()
  const [pinDialog, setPinDialog] = useState<ReactNode>()
  const close = () => setButton(undefined)
  // The hook gets the same close as the menu itself, so both ways out end in one state.
  useBackToClose(button !== undefined, close)
  // The dialog's code is loaded at the first tap only, and the menu is already gone while that
  // import runs.
  const changePin = async () => {
    close()
    const { ChangeMyPinDialog } = await import('../../../admin/staff/screens/ChangeMyPinDialog')
    // The element itself is the state: closing removes it altogether, so the next opening mounts a
    // new dialog with nothing left from the last.
    setPinDialog(<ChangeMyPinDialog open onClose={() => setPinDialog(undefined)} />)
  }
  const lock = () => {
    close()
    signOut.run()
  }
  return (
    <>
      <Tooltip title="Menu">
        <IconButton
          color="inherit"
          aria-haspopup="menu"
          onClick={({ currentTarget }) => setButton(currentTarget)}
          data-testid="home-menu"
        >
          <MoreVert />
        </IconButton>
      </Tooltip>
      <Menu open={button !== undefined} anchorEl={button ?? null} onClose={close}>
        <MenuItem component={Link} to="/pengaturan" sx={tall} data-testid="home-menu-settings">
          Pengaturan
        </MenuItem>
        <MenuItem onClick={changePin} sx={tall} data-testid="home-pin">
          Ganti PIN saya
        </MenuItem>
        <MenuItem onClick={lock} sx={tall} data-testid="home-lock">
          Kunci (ganti pengguna)
        </MenuItem>
      </Menu>
      {pinDialog}
    </>
  )
}

const tall = { minHeight: 48 }
