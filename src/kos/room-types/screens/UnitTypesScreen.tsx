/*
 * Lists the room types with a row for each that leads to its form. One query delivers both the
 * rows and the right to manage, so the add button in the page frame and the list inside Loaded
 * depend on the same answer.
 */
import BedOutlined from '@mui/icons-material/BedOutlined'
import { Card, List } from '@mui/material'
import { AddButton } from '../../../ui/AddButton'
import { useCore } from '../../../ui/core'
import { ListRow } from '../../../ui/ListRow'
import { EmptyMessage, Loaded } from '../../../ui/Loaded'
import { Page } from '../../../ui/Page'

export function Component() {
  const list = useCore((core) => core.roomTypes.list)
  // The button sits outside Loaded, so the data may still be undefined; until it arrives no button
  // shows. The same goes for those without the right to manage.
  return (
    <Page
      title="Jenis kamar"
      floating={
        list.data?.canManage && (
          <AddButton label="Jenis kamar" to="/jenis-kamar/baru" testId="types-add" />
        )
      }
    >
      <Loaded from={list}>
        {({ types }) =>
          types.length === 0 ? (
            <EmptyMessage>
              Belum ada jenis kamar. Contoh: "Standar 3×3 tanpa AC", "Deluxe AC KM dalam".
            </EmptyMessage>
          ) : (
            <Card>
              <List disablePadding>
                {types.map(({ id, name, summary, description }) => (
                  <ListRow
                    key={id}
                    icon={BedOutlined}
                    title={name}
                    details={`${summary}\n${description}`}
                    to={`/jenis-kamar/${id}`}
                    trailing={null}
                    testId={`type-${name}`}
                  />
                ))}
              </List>
            </Card>
          )
        }
      </Loaded>
    </Page>
  )
}
