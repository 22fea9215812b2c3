import Close from '@mui/icons-material/Close'
import { ButtonBase, IconButton, Snackbar, SnackbarContent } from '@mui/material'
import { useEffect, useState } from 'react'
import { ringAlarm } from '../../../platform/alarm'
import { queryClient, useCore, useCoreClient } from '../../../ui/core'
import type { GuardTaskAlarm as Alarm } from '../guard-task-alarm'
import { GuardTaskSheet } from './GuardTaskSheet'

const TICK_MS = 20_000
const SHOWN_MS = 20_000

/**
 * Rings for a task whose time has come, on whichever page the guard is, and lets the page read again,
 * as tasks fall due and people are late although nothing was written.
 */
export function GuardTaskAlarm() {
  const core = useCoreClient()
  const [alarm, setAlarm] = useState<Alarm>()
  const [isShown, setShown] = useState(false)
  const [openId, setOpenId] = useState<string>()
  useEffect(() => {
    const tick = async () => {
      const due = await core.guardians.tick().catch(() => null)
      if (due) {
        ringAlarm()
        setAlarm(due)
        setShown(true)
      }
    }
    tick()
    const timer = setInterval(() => {
      tick()
      queryClient.invalidateQueries()
    }, TICK_MS)
    return () => clearInterval(timer)
  }, [core])
  const close = () => setShown(false)
  return (
    <>
      <Snackbar
        key={alarm?.taskId}
        open={isShown}
        autoHideDuration={SHOWN_MS}
        onClose={(_, reason) => reason !== 'clickaway' && close()}
        data-testid="task-alarm"
        // No offer may come in between.
        data-begun=""
        anchorOrigin={{ vertical: 'top', horizontal: 'center' }}
        sx={overTitleBar}
      >
        <SnackbarContent
          message={
            <ButtonBase
              onClick={() => {
                close()
                setOpenId(alarm?.taskId)
              }}
              sx={words}
              data-testid="task-alarm-open"
            >
              {alarm?.text}
            </ButtonBase>
          }
          action={
            <IconButton color="inherit" aria-label="Tutup" onClick={close}>
              <Close />
            </IconButton>
          }
          sx={{ flexWrap: 'nowrap', py: 0, '.MuiSnackbarContent-message': { flex: 1, p: 0 } }}
        />
      </Snackbar>
      {openId && <DueTask id={openId} onClose={() => setOpenId(undefined)} />}
    </>
  )
}

// It stays for long: nobody who passes, and no button of the page, may lie below it.
const overTitleBar = {
  zIndex: 'appBar',
  top: { xs: 'max(4px, env(safe-area-inset-top))' },
}

const words = {
  width: '100%',
  minHeight: 56,
  justifyContent: 'flex-start',
  textAlign: 'left',
  fontFamily: 'inherit',
  // Large letters must not push it over "Terima jaga".
  fontSize: 'min(1.125rem, 6.5vw)',
  fontWeight: 700,
  lineHeight: 1.25,
}

function DueTask({ id, onClose }: { id: string; onClose: () => void }) {
  const { data: tasks } = useCore((core) => core.guardians.tasks)
  const task = tasks?.find((one) => one.id === id)
  return task && <GuardTaskSheet task={task} onClose={onClose} />
}
