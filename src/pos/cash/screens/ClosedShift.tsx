/*
 * Confirms that a shift was closed and lets the user get its recap again. Printing and sharing run
 * the same `recap` action, so while one is under way the buttons for both are disabled. With a
 * printer there are two icon buttons; without one, a single button shares the text.
 */
import PrintOutlined from '@mui/icons-material/PrintOutlined'
import Share from '@mui/icons-material/Share'
import { Alert, Button, IconButton } from '@mui/material'
import type { Delivery } from '../../../printing/delivery'
import { type Action, useCore } from '../../../ui/core'
import type { Shift } from '../open-shifts'

interface ClosedShiftProps {
  shift: Shift
  /**
   * Owned by the screen, which has already started it once on closing, so it may be busy when this
   * first appears.
   */
  recap: Action<[shiftId: string, options?: { asText: boolean }], Delivery>
}

/** Offers the recap again, and as a text when the printer fails. */
export function ClosedShift({ shift: { id, number }, recap }: ClosedShiftProps) {
  // As long as `data` is undefined the notice looks as it does without a printer: sharing works
  // before the answer is there.
  const { data: hasPrinter } = useCore((core) => core.printer.hasPrinter)
  const share = () => recap.run(id, { asText: true })
  return (
    <Alert
      severity="success"
      sx={{ mb: 2, alignItems: 'center' }}
      action={
        hasPrinter ? (
          <>
            <IconButton
              color="inherit"
              title="Cetak rekap"
              disabled={recap.busy}
              onClick={() => recap.run(id)}
            >
              <PrintOutlined />
            </IconButton>
            <IconButton
              color="inherit"
              title="Bagikan rekap"
              disabled={recap.busy}
              onClick={share}
              data-testid="shift-recap"
            >
              <Share />
            </IconButton>
          </>
        ) : (
          <Button
            color="inherit"
            startIcon={<Share />}
            disabled={recap.busy}
            onClick={share}
            data-testid="shift-recap"
          >
            Rekap
          </Button>
        )
      }
    >
      Shift {number} sudah ditutup.
    </Alert>
  )
}
