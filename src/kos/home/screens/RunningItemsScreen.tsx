/*
 * Lists unfinished items of features that the house's mode hides, so that they can still be
 * reached and completed. The core supplies the items with their paths; each row only leads there,
 * and nothing is changed from this screen.
 */
import PendingActionsOutlined from '@mui/icons-material/PendingActionsOutlined'
import { Card, List, Typography } from '@mui/material'
import { useCore } from '../../../ui/core'
import { ListRow } from '../../../ui/ListRow'
import { EmptyMessage, Loaded } from '../../../ui/Loaded'
import { Page } from '../../../ui/Page'

/** What the mode of the house hides and somebody still has to finish. */
export function Component() {
  const items = useCore((core) => core.kosHome.runningItems)
  // The explanation stands outside Loaded and so is readable before the items are there. Kind and
  // id together make the key, so items of different kinds may share an id.
  return (
    <Page title="Masih berjalan" width={720}>
      <Typography color="textSecondary" sx={{ mb: 2 }}>
        Fitur ini disembunyikan oleh mode kos. Selesaikan dari sini; datanya tetap aman.
      </Typography>
      <Loaded from={items}>
        {(running) =>
          running.length === 0 ? (
            <EmptyMessage>Tidak ada yang masih berjalan.</EmptyMessage>
          ) : (
            <Card>
              <List disablePadding>
                {running.map(({ kind, id, title, status, path }) => (
                  <ListRow
                    key={`${kind}-${id}`}
                    icon={PendingActionsOutlined}
                    title={title}
                    details={status}
                    to={path}
                    testId={`running-${kind}-${id}`}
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
