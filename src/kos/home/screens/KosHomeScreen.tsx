import ChevronRight from '@mui/icons-material/ChevronRight'
import LockOutlined from '@mui/icons-material/LockOutlined'
import { Card, List, ListItemButton, ListItemIcon, ListItemText, Typography } from '@mui/material'
import { Link } from 'react-router'
import { useAction, useCore } from '../../../ui/core'
import { Loaded } from '../../../ui/Loaded'
import { Page } from '../../../ui/Page'

export function Component() {
  const home = useCore(['kos-home'], (core) => core.kosHome.view())
  const signOut = useAction((core) => core.signIn.signOut)
  return (
    <Page title={home.data?.businessName ?? ''} first>
      <Loaded from={home}>
        {({ userName, roleName, menu }) => (
          <>
            <Typography color="text.secondary" sx={{ px: 2, pb: 1 }}>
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
                <ListItemButton onClick={() => signOut.run()} data-testid="home-lock">
                  <ListItemIcon>
                    <LockOutlined />
                  </ListItemIcon>
                  <ListItemText primary="Kunci (ganti pengguna)" />
                </ListItemButton>
              </List>
            </Card>
          </>
        )}
      </Loaded>
    </Page>
  )
}
