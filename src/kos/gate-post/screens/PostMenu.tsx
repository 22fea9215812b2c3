/*
 * Shows the guard's menu and carries out what is chosen there. Some entries are links to other
 * pages; the rest are callbacks that run after the menu was told to close. The dark look is shared
 * through the context of PostFrame, so the menu has to stand inside that frame for the switch to
 * have an effect. Changing the guard goes through handover, confirmation and sign-out in this
 * order, and ends early if one of the first two yields nothing.
 */
import MoreVert from '@mui/icons-material/MoreVert'
import { IconButton, Menu, MenuItem } from '@mui/material'
import { useState } from 'react'
import { Link } from 'react-router'
import { gateTexts } from '../../../catalog/gate-texts'
import { useBackToClose } from '../../../ui/back-to-close'
import { askConfirmation } from '../../../ui/confirm'
import { useAction } from '../../../ui/core'
import type { GuardPostView } from '../guard-post'
import { useNightLook } from './PostFrame'

/**
 * Without onLeave the entry for the home is left out.
 */
interface PostMenuProps {
  entries: GuardPostView['menu']
  /** Where the post stands in place of the home. */
  onLeave: (() => void) | undefined
}

export function PostMenu({ entries, onLeave }: PostMenuProps) {
  // One value for two things: the tapped button is what the menu hangs on, and undefined means
  // closed.
  const [button, setButton] = useState<HTMLElement>()
  const night = useNightLook()
  const changeGuard = useGuardChange()
  const close = () => setButton(undefined)
  useBackToClose(button !== undefined, close)
  // Makes a click handler out of an action. Closing comes first, so the menu doesn't stay open
  // behind the question that changeGuard asks.
  const closeAnd = (act: () => void) => () => {
    close()
    act()
  }
  return (
    <>
      <IconButton
        color="inherit"
        aria-label="Menu"
        aria-haspopup="menu"
        onClick={({ currentTarget }) => setButton(currentTarget)}
        data-testid="gate-menu"
      >
        <MoreVert />
      </IconButton>
      <Menu open={button !== undefined} anchorEl={button ?? null} onClose={close}>
        {entries.map(({ key, label, path }) => (
          <MenuItem key={key} component={Link} to={path} sx={tall} data-testid={`gate-menu-${key}`}>
            {label}
          </MenuItem>
        ))}
        <MenuItem onClick={closeAnd(changeGuard)} sx={tall} data-testid="gate-menu-guard">
          {gateTexts.changeShift}
        </MenuItem>
        <MenuItem onClick={closeAnd(night.turn)} sx={tall} data-testid="gate-menu-dark">
          {night.isDark ? 'Tampilan terang' : 'Tampilan gelap'}
        </MenuItem>
        <MenuItem
          component={Link}
          to="/pengaturan/buku-keluar-masuk"
          sx={tall}
          data-testid="gate-menu-settings"
        >
          Setelan Buku Keluar Masuk
        </MenuItem>
        {onLeave && (
          <MenuItem onClick={closeAnd(onLeave)} sx={tall} data-testid="gate-menu-home">
            Beranda
          </MenuItem>
        )}
      </Menu>
    </>
  )
}

const tall = { minHeight: 48 }

/** Tells what there is to hand over, then lets the next guard sign in. */
function useGuardChange() {
  const handover = useAction((core) => core.gatePost.handover)
  const signOut = useAction((core) => core.signIn.signOut)
  return async () => {
    // A falsy result means there is no handover text to show. The guard then stays signed in and
    // is asked nothing.
    const told = await handover.run()
    if (!told) return
    const sure = await askConfirmation({
      title: gateTexts.changeShift,
      text: told.value,
      yes: 'Kunci & ganti petugas',
      no: 'Tutup',
      testId: 'gate-change-lock',
    })
    if (sure) signOut.run()
  }
}
