/*
 * Shows the result of a sticker scan in a drawer from the bottom and records the vehicle's
 * passing. A scan may bring a message, a passage, or both, and then the message stands above the
 * passage. The passage part collects who drives, and the tap on a direction records at once,
 * without a further button. After that, onClose lets the parent drop the scan, which removes the
 * sheet.
 */
import { Alert, Box, Drawer, Stack, Typography } from '@mui/material'
import { useState } from 'react'
import { gateTexts } from '../../../catalog/gate-texts'
import { useBackToClose } from '../../../ui/back-to-close'
import { ChoiceChip } from '../../../ui/ChoiceChip'
import { useAction } from '../../../ui/core'
import { OptionChips } from '../../../ui/OptionChips'
import type { Direction } from '../../gate/gate-events'
import { GateDirectionButtons } from '../../gate/screens/directions'
import type { ScannedSticker } from '../../gate-stickers/scanned-sticker'

/**
 * There is no prop for open or closed: the sheet is open as long as it is rendered, so onClose
 * must make the parent stop rendering it.
 */
interface StickerScanSheetProps {
  scanned: ScannedSticker
  onClose: () => void
}

/** Says what is wrong with a scanned sticker, or lets its vehicle pass. */
export function StickerScanSheet({ scanned, onClose }: StickerScanSheetProps) {
  // isRefused only picks the look of the message. Whether a vehicle can be recorded depends on
  // passage alone.
  const { message, isRefused, passage } = scanned
  useBackToClose(true, onClose)
  return (
    <Drawer
      anchor="bottom"
      open
      onClose={onClose}
      slotProps={{ paper: { 'aria-label': passage?.vehicleLabel ?? message } }}
    >
      <Stack
        spacing={2}
        sx={{ p: 2, pb: 'calc(16px + env(safe-area-inset-bottom))' }}
        data-testid="gate-sticker-sheet"
      >
        {message && (
          <Alert
            severity={isRefused ? 'error' : 'info'}
            sx={{ fontSize: '1rem', fontWeight: 700 }}
            data-testid="gate-sticker-msg"
          >
            {message}
          </Alert>
        )}
        {passage && <Passage passage={passage} onClose={onClose} />}
      </Stack>
    </Drawer>
  )
}

interface PassageProps {
  passage: NonNullable<ScannedSticker['passage']>
  onClose: () => void
}

/**
 * Stands for "no driver named" where the chips need a string. It becomes null before recording, so
 * no driver may have this very value.
 */
const UNKNOWN = 'none'

function Passage({ passage, onClose }: PassageProps) {
  // What remains in sticker goes to recordScan as it is. A field added to the passage is therefore
  // recorded along with it unless it is taken out here.
  const { vehicleLabel, unitCode, drivers, direction, ...sticker } = passage
  // Two names are enough to tell the cases apart. No driver: no chips, and null is recorded. One:
  // a single chip, chosen from the start, that a tap switches off and on. Two or more: a chip for
  // each and one for not knowing, which is chosen at first.
  const [only, another] = drivers
  // A guard who taps the direction at once has most likely seen who drives.
  const [driver, setDriver] = useState(only && !another ? only.value : UNKNOWN)
  const record = useAction(
    (core) => core.gatePost.recordScan,
    (text) => text,
  )
  const pass = async (chosen: Direction) => {
    // Drops a second tap while the first is still being recorded, which would otherwise record the
    // same scan twice.
    if (record.busy) return
    const driverId = driver === UNKNOWN ? null : driver
    await record.run({ ...sticker, direction: chosen, driverId })
    // Comes after the await, so the sheet stays in view while the passing is being recorded.
    onClose()
  }
  return (
    <>
      <div>
        <Typography variant="h6" component="h2" data-testid="gate-sticker-plate">
          {vehicleLabel}
        </Typography>
        <Typography color="textSecondary">Kamar {unitCode}</Typography>
      </div>
      {another ? (
        <Box>
          <Typography sx={{ pb: 1 }}>{gateTexts.whoDrove}</Typography>
          <OptionChips
            options={[...drivers, { value: UNKNOWN, label: gateTexts.dontKnow }]}
            value={driver}
            onChange={setDriver}
            testId="gate-driver"
          />
        </Box>
      ) : (
        only && (
          <Box>
            <ChoiceChip
              label={`Dibawa ${only.label}`}
              chosen={driver === only.value}
              onClick={() => setDriver(driver === only.value ? UNKNOWN : only.value)}
              testId="gate-driver-one"
            />
          </Box>
        )
      )}
      <GateDirectionButtons chosen={direction} onChange={pass} testId="gate-sticker" />
    </>
  )
}
