/*
 * Shows how the house is run: its mode as radio buttons, its rent kinds as switches, and below
 * them sections of links to other pages. All of it is drawn from one loaded object, which also
 * says whether the user may change anything. Changes go out through the two actions, and the
 * screen keeps no state of its own, so the marked choice is the loaded value and not the last tap.
 */
import { Card, List, RadioGroup, Typography } from '@mui/material'
import { Fragment } from 'react'
import { RadioRow, SwitchRow } from '../../../ui/choice-rows'
import { useAction, useCore } from '../../../ui/core'
import { ListRow } from '../../../ui/ListRow'
import { Loaded } from '../../../ui/Loaded'
import { Page } from '../../../ui/Page'
import { PaddedSectionTitle } from '../../../ui/rows'

export function Component() {
  const settings = useCore((core) => core.kosSetup.settings)
  // The radio handler tests canManage before it calls run, so for others a tap does nothing and
  // the marked mode stays.
  const setMode = useAction((core) => core.kosSetup.setMode)
  // Takes the code of the kind and its new state. Without canManage the switches get no handler at
  // all, unlike the radio buttons, whose handler stays and stops by itself.
  const switchKind = useAction((core) => core.kosSetup.switchRentKind)
  return (
    <Page title="Pengaturan" width={720}>
      <Loaded from={settings}>
        {({ canManage, modes, mode, rentKinds, sections }) => (
          <>
            <PaddedSectionTitle>Mode kos</PaddedSectionTitle>
            <RadioGroup
              aria-label="Mode kos"
              value={mode}
              onChange={(_, chosen) => canManage && setMode.run(chosen)}
            >
              {modes.map(({ code, label, subtitle }) => (
                <RadioRow
                  key={code}
                  value={code}
                  label={label}
                  hint={subtitle}
                  testId={`kos-mode-${code}`}
                />
              ))}
            </RadioGroup>
            <Typography variant="body2" color="textSecondary" sx={{ pt: 1 }}>
              Mode bisa diganti kapan saja. Data kos tetap tersimpan. Yang masih berjalan dari fitur
              yang disembunyikan tetap bisa diselesaikan dari "Masih berjalan".
            </Typography>

            <PaddedSectionTitle>Jenis sewa</PaddedSectionTitle>
            {rentKinds.map(({ code, label, on }) => (
              <SwitchRow
                key={code}
                label={label}
                checked={on}
                onChange={canManage ? (next) => switchKind.run(code, next) : undefined}
                testId={`kos-kind-${code}`}
              />
            ))}

            {sections.map(({ title, entries }) => (
              <Fragment key={title}>
                <PaddedSectionTitle>{title}</PaddedSectionTitle>
                <Card>
                  <List disablePadding>
                    {entries.map(({ key, label, details, path }) => (
                      <ListRow key={key} title={label} details={details} to={path} testId={key} />
                    ))}
                  </List>
                </Card>
              </Fragment>
            ))}
          </>
        )}
      </Loaded>
    </Page>
  )
}
