/*
 * Asks for the time zone of the house and saves the answer in two steps. A chip only fills the
 * local `chosen`; the button then hands that value to `saveZone`, so a wrong tap can still be
 * corrected before anything is stored.
 */
import ScheduleOutlined from '@mui/icons-material/ScheduleOutlined'
import { Box, Button, Card, Typography } from '@mui/material'
import { useState } from 'react'
import { useAction } from '../../../ui/core'
import { OptionChips } from '../../../ui/OptionChips'
import type { HouseToday } from '../home-view'

/** Asked once: bills and the guard post count in the days that follow from it. */
export function ZoneCard({ zones }: { zones: NonNullable<HouseToday['zoneQuestion']> }) {
  // Starts undefined, so no zone is suggested and the button stays disabled until one is picked.
  // The check in `onClick` also narrows the type to a string for `run`.
  const [chosen, setChosen] = useState<string>()
  const save = useAction((core) => core.settings.saveZone, 'Zona waktu kos tersimpan')
  return (
    <Card sx={{ p: 2 }} data-testid="home-zone">
      <Box sx={{ display: 'flex', alignItems: 'center', gap: 1.5 }}>
        <ScheduleOutlined color="primary" />
        <Typography component="h2" sx={{ fontWeight: 700 }}>
          Kos ini di zona waktu mana?
        </Typography>
      </Box>
      <Typography variant="body2" color="textSecondary" sx={{ my: 1.5 }}>
        Jam di pos jaga, jatuh tempo, dan denda mengikuti zona ini di semua HP.
      </Typography>
      <OptionChips options={zones} value={chosen} onChange={setChosen} testId="home-zone" />
      <Button
        fullWidth
        variant="contained"
        disabled={!chosen || save.busy}
        onClick={() => chosen && save.run(chosen)}
        data-testid="home-zone-save"
        sx={{ mt: 2 }}
      >
        {chosen ? `Simpan ${chosen}` : 'Pilih zona waktu'}
      </Button>
    </Card>
  )
}
