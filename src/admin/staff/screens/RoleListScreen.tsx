/*
 * Lists the roles in the order the core gives them, with one icon for built-in roles and another
 * for the rest. Each row leads to the role's edit page except the owner's, which has no link
 * because saveRole refuses to change that role.
 */
import ShieldOutlined from '@mui/icons-material/ShieldOutlined'
import Tune from '@mui/icons-material/Tune'
import { Card, List } from '@mui/material'
import { AddButton } from '../../../ui/AddButton'
import { useCore } from '../../../ui/core'
import { ListRow } from '../../../ui/ListRow'
import { Loaded } from '../../../ui/Loaded'
import { Page } from '../../../ui/Page'

/**
 * Rows show label but carry name in their test id, and the two can differ for a built-in role.
 */
export function Component() {
  const roles = useCore((core) => core.staff.roles)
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
              {list.map(({ id, name, label, summary, isBuiltIn, isOwner }) => (
                <ListRow
                  key={id}
                  icon={isBuiltIn ? ShieldOutlined : Tune}
                  title={label}
                  details={summary}
                  to={isOwner ? undefined : `/peran/${id}`}
                  testId={`role-row-${name}`}
                />
              ))}
            </List>
          </Card>
        )}
      </Loaded>
    </Page>
  )
}
