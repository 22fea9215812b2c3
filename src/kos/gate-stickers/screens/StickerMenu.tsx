/*
 * Offers the actions for one vehicle's sticker behind a button in its row. Printing is there for
 * every vehicle, as it makes a sticker where none exists; replacing and revoking need one that is
 * already there. Revoking asks for confirmation first, and replacing opens a dialog that asks for
 * the reason.
 */
import MoreVert from '@mui/icons-material/MoreVert'
import { IconButton, Menu, MenuItem, Tooltip } from '@mui/material'
import { useState } from 'react'
import { gateTexts } from '../../../catalog/gate-texts'
import { useBackToClose } from '../../../ui/back-to-close'
import { askConfirmation } from '../../../ui/confirm'
import { useAction } from '../../../ui/core'
import type { StickerView } from '../sticker-list'
import { ReplaceStickerDialog } from './ReplaceStickerDialog'
import { useStickerSheet } from './sticker-sheet-action'

/** What can be done with the sticker of one vehicle. */
export function StickerMenu({ row }: { row: StickerView['rows'][number] }) {
  const { vehicleId, plate } = row
  // Without `missingOnly`, so the sheet also reprints a sticker that exists.
  const sheet = useStickerSheet()
  const print = useAction((core) => core.gateStickers.print, 'Stiker dicetak')
  const revoke = useAction((core) => core.gateStickers.revoke, 'Stiker dimatikan')
  // Serves as anchor and as open state in one: the menu is open while an element is held.
  const [button, setButton] = useState<HTMLElement>()
  const [replacing, setReplacing] = useState(false)
  const close = () => setButton(undefined)
  // Takes part in going back only while the menu is open.
  useBackToClose(button !== undefined, close)

  // Does nothing when the question is declined.
  const switchOff = async () => {
    const isSure = await askConfirmation({
      title: `Matikan stiker ${plate}?`,
      text: gateTexts.stickerReplaceHint,
      yes: gateTexts.stickerRevoke,
      testId: 'sticker-revoke-ok',
    })
    if (isSure) revoke.run(vehicleId)
  }
  // The keys also end up in the test ids, as in `sticker-pdf`, so renaming one changes what tests
  // look for.
  const entries = [
    { key: 'pdf', label: 'Cetak PDF', run: () => sheet.run({ vehicleIds: [vehicleId] }) },
    { key: 'thermal', label: 'Cetak thermal 58 mm', run: () => print.run(vehicleId) },
    ...(row.hasCard
      ? [
          { key: 'replace', label: gateTexts.stickerReplace, run: () => setReplacing(true) },
          { key: 'revoke', label: gateTexts.stickerRevoke, run: switchOff },
        ]
      : []),
  ]
  return (
    <>
      <Tooltip title="Pilihan stiker">
        <IconButton
          aria-label={`Pilihan stiker ${plate}`}
          aria-haspopup="menu"
          disabled={sheet.busy || print.busy}
          onClick={({ currentTarget }) => setButton(currentTarget)}
          data-testid={`sticker-menu-${plate}`}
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
              // The menu goes first, so that it doesn't lie open beside the dialog or question
              // that `run` may bring up, or stay until a print has finished.
              close()
              void run()
            }}
            data-testid={`sticker-${key}`}
          >
            {label}
          </MenuItem>
        ))}
      </Menu>
      {replacing && (
        <ReplaceStickerDialog
          vehicleId={vehicleId}
          plate={plate}
          onClose={() => setReplacing(false)}
        />
      )}
    </>
  )
}
