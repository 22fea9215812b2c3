/*
 * Offers up to two buttons for one location: one switches it on or off through the core at once,
 * the other opens ArchiveLocationDialog, which does both archiving and restoring. canSwitch and
 * canArchive decide which buttons are drawn, so with neither the stack stays empty. Both ways
 * report a finished change through the same onDone.
 */
import ArchiveOutlined from '@mui/icons-material/ArchiveOutlined'
import UnarchiveOutlined from '@mui/icons-material/UnarchiveOutlined'
import { Button, Stack } from '@mui/material'
import { useState } from 'react'
import { askConfirmation } from '../../../ui/confirm'
import { useAction } from '../../../ui/core'
import { AppError } from '../../../values/app-error'
import type { LocationForm } from '../location-form'
import { ArchiveLocationDialog } from './ArchiveLocationDialog'

interface LocationStateButtonsProps extends NonNullable<LocationForm['state']> {
  id: string
  onDone: () => void
}

/** Closes a location for now or for good, and opens it again. */
export function LocationStateButtons({
  id,
  name,
  active,
  archived,
  canSwitch,
  canArchive,
  onDone,
}: LocationStateButtonsProps) {
  const [archiving, setArchiving] = useState(false)
  // With active true the first call asks for false. If the core answers CONFIRM_REQUIRED, its
  // message becomes the text of the question, and a yes repeats the call with true as third
  // argument.
  const setActive = useAction((core) => async () => {
    try {
      await core.locations.setActive(id, !active)
    } catch (error) {
      // Other errors go on to useAction; only this code means that a question is open.
      if (!(error instanceof AppError && error.code === 'CONFIRM_REQUIRED')) throw error
      const confirmed = await askConfirmation({
        title: `Nonaktifkan ${name}?`,
        text: error.message,
        yes: 'Tetap nonaktifkan',
      })
      // A no leaves before onDone, since nothing has changed.
      if (!confirmed) return
      await core.locations.setActive(id, false, true)
    }
    onDone()
  })
  return (
    <Stack spacing={1} sx={{ mt: 2 }}>
      {canSwitch && (
        <Button variant="outlined" disabled={setActive.busy} onClick={() => setActive.run()}>
          {active ? 'Nonaktifkan cabang' : 'Aktifkan lagi'}
        </Button>
      )}
      {canArchive && (
        <Button
          startIcon={archived ? <UnarchiveOutlined /> : <ArchiveOutlined />}
          onClick={() => setArchiving(true)}
          data-testid="branch-archive"
        >
          {archived ? 'Pulihkan dari arsip' : 'Arsipkan outlet (tutup permanen)'}
        </Button>
      )}
      {archiving && (
        <ArchiveLocationDialog
          id={id}
          name={name}
          archived={archived}
          onDone={onDone}
          onClose={() => setArchiving(false)}
        />
      )}
    </Stack>
  )
}
