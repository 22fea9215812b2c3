/*
 * Records a passage on one tap and shows a toast through which that same record can be completed
 * or cancelled. The tap waits for the recording, tells the page through onRecorded and keeps the
 * result in state, from which the toast is drawn. One movement is shown at a time, and a newer one
 * takes the place of the older.
 */
import DirectionsCar from '@mui/icons-material/DirectionsCar'
import TwoWheeler from '@mui/icons-material/TwoWheeler'
import { Box, Button, Snackbar, SnackbarContent, Stack, Typography } from '@mui/material'
import { useState } from 'react'
import { useAction } from '../../../ui/core'
import type { RecordedMovement } from '../gate-movements'
import { directionLooks } from './directions'

const SHOWN_MS = 5000

/**
 * Records a tenant who passes with one tap, and says so for a moment in which the vehicle can be added
 * or the tap taken back. `toast` stands anywhere on the page.
 */
export function useMovementTap({ onRecorded }: { onRecorded?: () => void } = {}) {
  const record = useAction((core) => core.gate.recordMovement)
  const [movement, setMovement] = useState<RecordedMovement>()
  const tap = async (occupantId: string) => {
    const recorded = await record.run({ occupantId })
    // Without a result the page isn't told, and a toast that is still showing stays as it is.
    if (!recorded) return
    onRecorded?.()
    setMovement(recorded.value)
  }
  // The event id as key gives each movement a new toast with its full five seconds, not the rest
  // of the previous one's time. Closing clears only the movement it belongs to, so a late close of
  // the first can't take away the second.
  const toast = movement && (
    <RecordedToast
      key={movement.eventId}
      movement={movement}
      onClose={() => setMovement((shown) => (shown === movement ? undefined : shown))}
    />
  )
  return { tap, toast }
}

interface RecordedToastProps {
  movement: RecordedMovement
  onClose: () => void
}

function RecordedToast({ movement, onClose }: RecordedToastProps) {
  const { eventId, direction, message, suggestedVehicle: vehicle } = movement
  const cancel = useAction((core) => core.gate.cancel)
  const setVehicle = useAction((core) => core.gate.setVehicle)
  const { icon: DirectionIcon } = directionLooks[direction]
  // Every kind but MOBIL gets the two-wheeler, bicycles included.
  const VehicleIcon = vehicle?.kind === 'MOBIL' ? DirectionsCar : TwoWheeler
  // The work has already begun when it is passed in, as the call is the argument. The toast closes
  // without waiting for it, so its buttons can't be tapped again meanwhile.
  const closeAfter = (work: Promise<unknown>) => {
    onClose()
    return work
  }
  // A tap elsewhere on the page is ignored as a reason to close, so going on with the next tenant
  // doesn't take the toast away; the timer does.
  return (
    <Snackbar
      open
      autoHideDuration={SHOWN_MS}
      onClose={(_, reason) => reason !== 'clickaway' && onClose()}
      anchorOrigin={{ vertical: 'bottom', horizontal: 'center' }}
      data-testid="gate-toast"
    >
      <SnackbarContent
        sx={{ '.MuiSnackbarContent-message': { flex: 1 } }}
        message={
          <Stack spacing={1}>
            <Box sx={{ display: 'flex', alignItems: 'center', gap: 1 }}>
              <DirectionIcon />
              <Typography
                sx={{ flex: 1, fontSize: 18, fontWeight: 700 }}
                data-testid="gate-toast-text"
              >
                {message}
              </Typography>
              <Button
                color="inherit"
                onClick={() => closeAfter(cancel.run(eventId))}
                data-testid="gate-undo"
              >
                Batal
              </Button>
            </Box>
            {vehicle && (
              <Button
                color="inherit"
                variant="outlined"
                startIcon={<VehicleIcon />}
                onClick={() => closeAfter(setVehicle.run(eventId, vehicle.vehicleId))}
                data-testid="gate-toast-vehicle"
              >
                Bawa {vehicle.plate}?
              </Button>
            )}
          </Stack>
        }
      />
    </Snackbar>
  )
}
