import { Card, List, Typography } from '@mui/material'
import { lazy, Suspense, useState } from 'react'
import { useAction, useCore } from '../../../ui/core'
import { DemoBanner } from '../../../ui/DemoBanner'
import { ListRow } from '../../../ui/ListRow'
import { Loaded } from '../../../ui/Loaded'
import { Page } from '../../../ui/Page'

const ChangeMyPinDialog = lazy(async () => ({
  default: (await import('../../../admin/staff/screens/ChangeMyPinDialog')).ChangeMyPinDialog,
}))

export function Component() {
  const home = useCore((core) => core.kosHome.view)
  const signOut = useAction((core) => core.signIn.signOut)
  const [changingPin, setChangingPin] = useState(false)
  return (
    <Page title={home.data?.businessName ?? ''} first>
      <DemoBanner />
      <Loaded from={home}>
        {({ userName, roleName, menu }) => (
          <>
            <Typography color="textSecondary" sx={{ px: 2, pb: 1 }}>
              Halo, {userName} · {roleName}
            </Typography>
            <Card>
              <List disablePadding>
                {menu.map(({ key, label, details, path }) => (
                  <ListRow key={key} title={label} details={details} to={path} testId={key} />
                ))}
                <ListRow
                  title="Ganti PIN saya"
                  onClick={() => setChangingPin(true)}
                  trailing={null}
                  testId="home-pin"
                />
                <ListRow
                  title="Kunci (ganti pengguna)"
                  onClick={() => signOut.run()}
                  trailing={null}
                  testId="home-lock"
                />
              </List>
            </Card>
            {changingPin && (
              <Suspense>
                <ChangeMyPinDialog open onClose={() => setChangingPin(false)} />
              </Suspense>
            )}
          </>
        )}
      </Loaded>
    </Page>
  )
}
