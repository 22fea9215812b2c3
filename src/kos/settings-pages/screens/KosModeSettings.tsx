/*
 * Lets the user switch the app's mode and the kinds of rental, without a form or a submit button.
 * The choices come from the core together with the right to change them, and each click runs an
 * action on the core. The controls display the loaded values and keep no state of their own, so a
 * click shows as chosen only once the loaded data has changed.
 */
import PendingActionsOutlined from '@mui/icons-material/PendingActionsOutlined'
import { Checkbox, FormControlLabel, RadioGroup, Stack, Typography } from '@mui/material'
import { RadioRow } from '../../../ui/choice-rows'
import { useAction, useCore } from '../../../ui/core'
import { ListRow } from '../../../ui/ListRow'
import { Loaded } from '../../../ui/Loaded'
import { PaddedSectionTitle } from '../../../ui/rows'

/** How much the app offers, and what is rented out. Each choice is saved at once. */
export function KosModeSettings() {
  const choices = useCore((core) => core.kosSetup.mode)
  // useAction is given the core's own function, so the arguments of run go straight to it: the
  // mode code here, and a code with its new state for switchKind.
  const setMode = useAction((core) => core.kosSetup.setMode)
  const switchKind = useAction((core) => core.kosSetup.switchRentKind)
  // Without canManage the radios and checkboxes are still shown but disabled, while the link to
  // unfinished things is left out. That link also needs leftovers above 0: with 3 it reads '3 hal
  // belum selesai', with 0 it is not drawn.
  return (
    <Loaded from={choices}>
      {({ canManage, modes, mode, rentKinds, leftovers }) => (
        <>
          <PaddedSectionTitle>Mode kos</PaddedSectionTitle>
          <RadioGroup
            aria-label="Mode kos"
            value={mode}
            onChange={(_, chosen) => setMode.run(chosen)}
          >
            {modes.map(({ code, label, subtitle }) => (
              <RadioRow
                key={code}
                value={code}
                label={label}
                hint={subtitle}
                disabled={!canManage}
                testId={`kos-mode-${code}`}
              />
            ))}
          </RadioGroup>
          <Typography variant="body2" color="textSecondary" sx={{ py: 1 }}>
            Mode bisa diganti kapan saja. Data kos tetap tersimpan. Yang masih berjalan dari fitur
            yang disembunyikan tetap bisa diselesaikan dari "Masih berjalan".
          </Typography>
          {canManage && leftovers > 0 && (
            <ListRow
              icon={PendingActionsOutlined}
              title="Masih berjalan"
              details={`${leftovers} hal belum selesai`}
              to="/masih-berjalan"
              testId="settings-running"
            />
          )}

          <PaddedSectionTitle>Jenis sewa</PaddedSectionTitle>
          <Stack>
            {rentKinds.map(({ code, label, on }) => (
              <FormControlLabel
                key={code}
                label={label}
                disabled={!canManage}
                control={
                  <Checkbox checked={on} onChange={(_, next) => switchKind.run(code, next)} />
                }
                sx={{ minHeight: 48 }}
                data-testid={`kos-kind-${code}`}
              />
            ))}
          </Stack>
        </>
      )}
    </Loaded>
  )
}
