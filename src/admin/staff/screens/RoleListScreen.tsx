import ChevronRight from '@mui/icons-material/ChevronRight'
import ShieldOutlined from '@mui/icons-material/ShieldOutlined'
import Tune from '@mui/icons-material/Tune'
import { Card, List, ListItem, ListItemButton, ListItemIcon, ListItemText } from '@mui/material'
import { Link } from 'react-router'
import { AddButton } from '../../../ui/AddButton'
import { useCore } from '../../../ui/core'
import { Loaded } from '../../../ui/Loaded'
import { Page } from '../../../ui/Page'

export function Component() {
  const roles = useCore(['roles'], (core) => core.staff.roles())
  return (
    <Page
      title="Peran"
      width={760}
      floating={<AddButton label="Peran baru" to="/peran/baru" testId="role-add" />}
    >
      <Loaded from={roles}>
        {(list) => (
          <Card>
            <List disablePadding>
              {list.map(({ id, name, label, summary, isBuiltIn, isOwner }) => {
                const content = (
                  <>
                    <ListItemIcon>{isBuiltIn ? <ShieldOutlined /> : <Tune />}</ListItemIcon>
                    <ListItemText primary={label} secondary={summary} />
                  </>
                )
                return isOwner ? (
                  <ListItem key={id} data-testid={`role-row-${name}`}>
                    {content}
                  </ListItem>
                ) : (
                  <ListItemButton
                    key={id}
                    component={Link}
                    to={`/peran/${id}`}
                    data-testid={`role-row-${name}`}
                  >
                    {content}
                    <ChevronRight color="action" />
                  </ListItemButton>
                )
              })}
            </List>
          </Card>
        )}
      </Loaded>
    </Page>
  )
}
