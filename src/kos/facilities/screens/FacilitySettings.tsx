/*
 * Draws the switch, the cost rule and the expiry date of one facility, without a form or a save
 * button. The controls show the values from the loaded page and keep no copy of their own. A
 * change goes straight to `changeSettings` as an object with the one setting that changed.
 */
import EventOutlined from '@mui/icons-material/EventOutlined'
import { Box, Stack, Typography } from '@mui/material'
import { SwitchRow } from '../../../ui/choice-rows'
import { useAction } from '../../../ui/core'
import { DateFieldTile } from '../../../ui/inputs'
import { OptionChips } from '../../../ui/OptionChips'
import { PaddedSectionTitle } from '../../../ui/rows'
import { shortDateText } from '../../../values/days'
import type { FacilityPage } from '../facility-page'

/** A fire extinguisher lasts for years. */
const YEARS_AHEAD = 3650

/** What the owner decides about a facility; each choice is saved at once. */
export function FacilitySettings({ id, page }: { id: string; page: FacilityPage }) {
  const { kind, settings } = page
  // Shared by all three controls. Each sends a single key, such as `{ costRule }`, so a tap on one
  // doesn't send along possibly outdated values of the other two.
  const save = useAction((core) => core.facilities.changeSettings)
  // The gas cost appears only when the page carries a `costRule`; the kind is not tested for it.
  // The kind does change the label of the date, which is marked as optional for everything except
  // `APAR`. Without a date, the placeholder shows today's date with the remark that none is
  // chosen.
  return (
    <>
      <Stack>
        <SwitchRow
          label="Tampil di tautan penghuni"
          checked={settings.showOnLink}
          onChange={(showOnLink) => save.run(id, { showOnLink })}
          testId="facility-link"
        />
      </Stack>
      {settings.costRule && (
        <Box data-testid="facility-cost">
          <PaddedSectionTitle>Biaya gas</PaddedSectionTitle>
          <Typography variant="body2" color="textSecondary" sx={{ pb: 1 }}>
            Patungan: belanja gas sebulan dibagi kamar terisi, masuk tagihan bulan berikutnya.
          </Typography>
          <OptionChips
            options={settings.costRules}
            value={settings.costRule}
            onChange={(costRule) => save.run(id, { costRule })}
            testId="facility-cost"
          />
        </Box>
      )}
      <Box sx={{ mx: -2, pt: 1 }}>
        <DateFieldTile
          icon={EventOutlined}
          label={kind === 'APAR' ? 'Kedaluwarsa APAR' : 'Tanggal kedaluwarsa (pilihan)'}
          day={settings.expiresOn}
          placeholder={`${shortDateText(settings.today)} (belum dipilih)`}
          daysAhead={YEARS_AHEAD}
          onChange={(expiresOn) => save.run(id, { expiresOn })}
          testId="facility-expiry"
        />
      </Box>
    </>
  )
}
