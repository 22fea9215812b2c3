/*
 * Lets the user pick one of the backups on this phone and restores it. The chosen copy and the
 * progress live in local state: undefined before a try, 'restoring' during it, and an object with
 * the problem after a failure. A successful restore leaves the page, so no state stands for
 * success.
 */
import { Box, Button, RadioGroup, Typography } from '@mui/material'
import { useState } from 'react'
import { RadioRow } from '../../ui/choice-rows'
import type { Rescue } from '../../ui/core-connection'
import { errorText } from '../../values/app-error'

const MOST_AT_FIRST = 5

interface DamagedDataCopiesProps {
  /** At least one. */
  copies: Awaited<ReturnType<Rescue['copies']>>
  restore: Rescue['restore']
}

/** From which copy the store goes on; the newest is nearly always the right one. */
export function DamagedDataCopies({ copies, restore }: DamagedDataCopiesProps) {
  // The first copy is preselected, so the caller has to pass a list that is not empty and puts the
  // preferred copy in front.
  const [chosen, setChosen] = useState(copies[0]!)
  // With 5 copies all are listed at once; with 6 the first five show, and a button reveals the
  // rest.
  const [showsAll, setShowsAll] = useState(copies.length <= MOST_AT_FIRST)
  const [state, setState] = useState<'restoring' | { problem: string }>()
  const isBusy = state === 'restoring'
  const start = async () => {
    setState('restoring')
    try {
      await restore(chosen.name)
      // The state stays 'restoring' here, which keeps the controls disabled until the page is
      // replaced.
      location.replace('/')
    } catch (error) {
      setState({ problem: errorText(error) })
    }
  }
  return (
    <Box sx={{ display: 'grid', gap: 1, width: '100%', maxWidth: 420, textAlign: 'left' }}>
      <RadioGroup
        aria-label="Backup di HP ini"
        value={chosen.name}
        onChange={(_, name) => setChosen(copies.find((copy) => copy.name === name)!)}
      >
        {copies.slice(0, showsAll ? undefined : MOST_AT_FIRST).map(({ name, madeAt }) => (
          <RadioRow key={name} value={name} label={madeAt} disabled={isBusy} />
        ))}
      </RadioGroup>
      {!showsAll && (
        <Button onClick={() => setShowsAll(true)}>Tampilkan semua ({copies.length})</Button>
      )}
      {typeof state === 'object' && (
        <Typography color="error" role="alert">
          {state.problem}
        </Typography>
      )}
      <Button variant="contained" disabled={isBusy} onClick={start} data-testid="rescue-restore">
        {isBusy ? 'Memulihkan…' : `Pulihkan backup ${chosen.madeAt}`}
      </Button>
    </Box>
  )
}
