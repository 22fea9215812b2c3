/*
 * Offers the two corrections of a movement, turning its direction and cancelling it, in a menu
 * behind a button. Both send just the id of the row, and while either runs the button is disabled.
 */
import MoreVert from '@mui/icons-material/MoreVert'
import { IconButton, Menu, MenuItem, Tooltip } from '@mui/material'
import { useState } from 'react'
import { useBackToClose } from '../../../ui/back-to-close'
import { useAction } from '../../../ui/core'
import type { gateDayLogView } from '../day-log'

/** Puts one record of the gate book right. */
export function MovementMenu({ row }: { row: ReturnType<typeof gateDayLogView>['rows'][number] }) {
  const turn = useAction((core) => core.gateLog.flip)
  const cancel = useAction((core) => core.gateLog.cancel)
  // The pressed button is both the anchor of the menu and the sign that it is open; undefined
  // means closed.
  const [button, setButton] = useState<HTMLElement>()
  const close = () => setButton(undefined)
  useBackToClose(button !== undefined, close)
  // Closes first, so the menu does not stay open over a row that is about to change.
  const closeAnd = (action: typeof turn) => () => {
    close()
    void action.run(row.id)
  }
  return (
    <>
      <Tooltip title="Koreksi">
        <IconButton
          aria-label={`Koreksi ${row.title}`}
          aria-haspopup="menu"
          disabled={turn.busy || cancel.busy}
          onClick={({ currentTarget }) => setButton(currentTarget)}
          data-testid={`gate-log-menu-${row.id}`}
        >
          <MoreVert />
        </IconButton>
      </Tooltip>
      <Menu open={button !== undefined} anchorEl={button ?? null} onClose={close}>
        <MenuItem onClick={closeAnd(turn)} sx={tall} data-testid="gate-log-turn">
          {row.turnText}
        </MenuItem>
        <MenuItem onClick={closeAnd(cancel)} sx={tall} data-testid="gate-log-cancel">
          Batalkan catatan ini
        </MenuItem>
      </Menu>
    </>
  )
}

const tall = { minHeight: 48 }
