/*
 * Lists the differing values of one meter as buttons, and a tap keeps the one that was chosen.
 * Whoever may not pick still sees the values, but with the buttons disabled.
 */
import { Button, Card, Stack, Typography } from '@mui/material'
import { useAction } from '../../../ui/core'
import type { MeterLine } from '../meter-entry'

interface MeterConflictCardProps {
  conflicts: MeterLine['conflicts']
  canPick: boolean
}

/** Phones read different values while they were apart; one of them is billed. */
export function MeterConflictCard({ conflicts, canPick }: MeterConflictCardProps) {
  // While a pick is running all buttons are disabled, so a second value cannot be chosen before
  // the first choice is settled.
  const pick = useAction((core) => core.meters.pick, 'Angka dipilih')
  return (
    <Card elevation={3} data-testid="meter-conflict" sx={{ p: 2 }}>
      <Typography>
        {conflicts.length} angka meteran berbeda dari {conflicts.length} HP. Pilih yang benar:
      </Typography>
      <Stack spacing={1} sx={{ mt: 1 }}>
        {conflicts.map(({ id, text }) => (
          <Button
            key={id}
            variant="outlined"
            fullWidth
            disabled={!canPick || pick.busy}
            onClick={() => pick.run(id)}
            data-testid={`meter-pick-${id}`}
          >
            {text}
          </Button>
        ))}
      </Stack>
    </Card>
  )
}
