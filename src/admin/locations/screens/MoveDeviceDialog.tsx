/*
 * Lists the locations this phone can be moved to as a radio group and moves it on a single tap,
 * with no button to confirm. The choice goes to the core through useAction, and while that runs
 * every row is disabled, so a second tap can't start another move.
 */
import { Dialog, DialogTitle, List, ListItemButton, ListItemText, Radio } from '@mui/material'
import { useNavigate } from 'react-router'
import { useBackToClose } from '../../../ui/back-to-close'
import { useAction } from '../../../ui/core'
import type { LocationList } from '../location-list'

/** Whoever moves the phone is signed out: their role may be another one at the new location. */
export function MoveDeviceDialog({
  choices,
  onClose,
}: {
  choices: LocationList['moveChoices']
  onClose: () => void
}) {
  const navigate = useNavigate()
  const move = useAction((core) => core.locations.moveDevice, 'Cabang HP ini diperbarui')
  useBackToClose(true, onClose)
  const choose = async (id: string, isHere: boolean) => {
    // A tap on the row marked isHere skips both the move and the way to the start page, and only
    // closes the dialog.
    if (!isHere) {
      await move.run(id)
      navigate('/')
    }
    onClose()
  }
  return (
    <Dialog open onClose={onClose} fullWidth maxWidth="xs">
      <DialogTitle>Pindahkan HP ini ke cabang</DialogTitle>
      <List role="radiogroup" aria-label="Cabang" sx={{ pt: 0 }}>
        {choices.map(({ id, title, isHere }) => (
          <ListItemButton
            key={id}
            role="radio"
            aria-checked={isHere}
            disabled={move.busy}
            onClick={() => choose(id, isHere)}
          >
            <Radio checked={isHere} tabIndex={-1} aria-hidden />
            <ListItemText primary={title} />
          </ListItemButton>
        ))}
      </List>
    </Dialog>
  )
}
