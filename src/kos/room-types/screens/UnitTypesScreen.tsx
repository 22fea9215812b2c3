import BedOutlined from '@mui/icons-material/BedOutlined'
import { Card, List, ListItemButton, ListItemIcon, ListItemText } from '@mui/material'
import { Link } from 'react-router'
import { AddButton } from '../../../ui/AddButton'
import { atMostLines } from '../../../ui/at-most-lines'
import { useCore } from '../../../ui/core'
import { EmptyMessage, Loaded } from '../../../ui/Loaded'
import { Page } from '../../../ui/Page'

export function Component() {
  const list = useCore(['room-types'], (core) => core.roomTypes.list())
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
                  <ListItemButton
                    key={id}
                    component={Link}
                    to={`/jenis-kamar/${id}`}
                    data-testid={`type-${name}`}
                  >
                    <ListItemIcon>
                      <BedOutlined />
                    </ListItemIcon>
                    <ListItemText
                      primary={name}
                      secondary={`${summary}\n${description}`}
                      slotProps={{
                        secondary: { sx: { whiteSpace: 'pre-line', ...atMostLines(3) } },
                      }}
                    />
                  </ListItemButton>
                ))}
              </List>
            </Card>
          )
        }
      </Loaded>
    </Page>
  )
}
