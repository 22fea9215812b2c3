import ChevronRight from '@mui/icons-material/ChevronRight'
import { Card, List, ListItemButton, ListItemText, Typography } from '@mui/material'
import { lazy, Suspense, useState } from 'react'
import { Link } from 'react-router'
import { useAction, useCore } from '../../../ui/core'
import { DemoBanner } from '../../../ui/DemoBanner'
import { Loaded } from '../../../ui/Loaded'
import { Page } from '../../../ui/Page'

const ChangeMyPinDialog = lazy(async () => ({
  default: (await import('../../../admin/staff/screens/ChangeMyPinDialog')).ChangeMyPinDialog,
}))

export function Component() {
  const home = useCore(['kos-home'], (core) => core.kosHome.view())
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
                {menu.map(({ key, label, path }) => (
                  <ListItemButton key={key} component={Link} to={path} data-testid={key}>
                    <ListItemText primary={label} />
                    <ChevronRight color="action" />
                  </ListItemButton>
                ))}
                <ListItemButton onClick={() => setChangingPin(true)} data-testid="home-pin">
                  <ListItemText primary="Ganti PIN saya" />
                </ListItemButton>
                <ListItemButton onClick={() => signOut.run()} data-testid="home-lock">
                  <ListItemText primary="Kunci (ganti pengguna)" />
                </ListItemButton>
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
