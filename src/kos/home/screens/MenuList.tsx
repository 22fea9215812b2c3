/*
 * Turns menu entries into a card of linked rows, in the order given. The key of an entry serves
 * React and the tests alike, so it must be unique within one list, and its icon is a name looked
 * up in menuIcons.
 */
import { Card, List } from '@mui/material'
import { ListRow } from '../../../ui/ListRow'
import type { MenuEntry } from '../home-menu'
import { menuIcons } from './menu-icons'

export const MenuList = ({ entries }: { entries: readonly MenuEntry[] }) => (
  <Card>
    <List disablePadding>
      {entries.map(({ key, label, details, icon, path }) => (
        <ListRow
          key={key}
          icon={menuIcons[icon]}
          title={label}
          details={details}
          to={path}
          testId={key}
        />
      ))}
    </List>
  </Card>
)
