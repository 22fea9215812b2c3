/*
 * Shows one task in a drawer from the bottom, with buttons to take it, to record a result or to
 * pause the guardian's requests. Each button runs a core action, and the sheet closes only when
 * that action gives a truthy result. Pausing first swaps the drawer for a sheet of reasons.
 * Whether the sheet exists is up to the parent: the drawer is always open while mounted, so
 * onClose must make the parent stop rendering it.
 */
import { Box, Button, Drawer, Stack, Typography } from '@mui/material'
import { useState } from 'react'
import { gateTexts } from '../../../catalog/gate-texts'
import { useBackToClose } from '../../../ui/back-to-close'
import { useAction } from '../../../ui/core'
import type { GuardTaskCard } from '../guard-tasks'
import { ReasonSheet } from './ReasonSheet'

interface GuardTaskSheetProps {
  task: GuardTaskCard
  onClose: () => void
}

/** A task with what the guard can do about it; whatever was done closes the sheet. */
export function GuardTaskSheet({ task, onClose }: GuardTaskSheetProps) {
  const { id, title, details, note, urgent, takenBy, canTake, results } = task
  const take = useAction((core) => core.guardians.takeTask)
  const record = useAction((core) => core.guardians.recordTaskResult)
  const pauseRequests = useAction((core) => core.guardians.pauseRequests)
  const [isPausing, setPausing] = useState(false)
  // One running action locks the buttons of all three, so that a guard can't take a task and
  // record its result at the same moment.
  const isBusy = take.busy || record.busy || pauseRequests.busy
  const closeAfter = async (done: Promise<unknown>) => {
    // A falsy result leaves the sheet open, so the guard can try again.
    if (await done) onClose()
  }
  // Back belongs to this sheet only while the reasons are hidden; otherwise one press there would
  // close the whole task. The hook stands before the early return because React needs the same
  // hooks on every render.
  useBackToClose(!isPausing, onClose)
  if (isPausing && task.pause) {
    const { guardianId, reasons } = task.pause
    return (
      <ReasonSheet
        title={gateTexts.taskPause}
        reasons={reasons}
        onPick={(reason) => {
          // The drawer comes back first, with its buttons disabled while the pause runs, and
          // closes only once that has worked.
          setPausing(false)
          closeAfter(pauseRequests.run(guardianId, reason))
        }}
        onClose={() => setPausing(false)}
        testId="pause"
      />
    )
  }
  return (
    <Drawer anchor="bottom" open onClose={onClose} slotProps={{ paper: { 'aria-label': title } }}>
      <Stack spacing={1} sx={{ p: 2 }} data-testid="task-sheet">
        <Typography variant="h6" component="h2">
          {title}
        </Typography>
        <Typography color="textSecondary">{details}</Typography>
        {note && <Typography sx={{ overflowWrap: 'anywhere' }}>{note}</Typography>}
        {urgent && <Typography sx={{ fontWeight: 700 }}>{urgent}</Typography>}
        {takenBy && <Typography>{takenBy}</Typography>}
        {canTake && (
          <Button
            variant="contained"
            fullWidth
            disabled={isBusy}
            onClick={() => closeAfter(take.run(id))}
            data-testid="task-take"
            sx={{ minHeight: 56, fontSize: '1.25rem', fontWeight: 700 }}
          >
            {gateTexts.taskTake}
          </Button>
        )}
        <Box sx={{ display: 'flex', flexWrap: 'wrap', gap: 1, pt: 1 }}>
          {results.map(({ code, label }) => (
            <Button
              key={code}
              variant="outlined"
              disabled={isBusy}
              onClick={() => closeAfter(record.run(id, code))}
              data-testid={`task-result-${code}`}
              sx={{ minWidth: 140, flex: '1 1 auto' }}
            >
              {label}
            </Button>
          ))}
        </Box>
        {task.pause && (
          <Button disabled={isBusy} onClick={() => setPausing(true)} data-testid="task-pause">
            {gateTexts.taskPause}
          </Button>
        )}
      </Stack>
    </Drawer>
  )
}
