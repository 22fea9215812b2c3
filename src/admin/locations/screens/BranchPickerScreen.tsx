/*
 * Shows the stores to choose from as a list of cards and passes the id of the tapped one to the
 * core. The screen itself doesn't navigate after a choice.
 */
import StorefrontOutlined from '@mui/icons-material/StorefrontOutlined'
import { Card, List, Stack, Typography } from '@mui/material'
import { useAction, useCore } from '../../../ui/core'
import { ListRow } from '../../../ui/ListRow'
import { Loaded } from '../../../ui/Loaded'
import { Page } from '../../../ui/Page'

/** Asked once on a phone of a store with several locations, before anyone signs in. */
export default function BranchPickerScreen() {
  // The page title is drawn outside Loaded, so it needs the empty fallback until the data arrives;
  // the list waits inside.
  const picker = useCore((core) => core.locations.picker)
  // One action serves all the rows, so its busy flag disables the whole list while a choice is
  // running and a second tap can't pick another branch.
  const choose = useAction((core) => core.locations.choose)
  return (
    <Page title={picker.data?.businessName ?? ''} first width={560}>
      <Loaded from={picker}>
        {({ stores }) => (
          <Stack spacing={1.5}>
            <Typography variant="h5" component="h2">
              HP ini dipakai di cabang mana?
            </Typography>
            <Typography color="textSecondary" sx={{ pb: 1 }}>
              Order, kas, shift, stok, dan laporan di HP ini dicatat untuk cabang yang dipilih.
              Pemilik bisa memindahkannya nanti di Pengaturan → Gedung.
            </Typography>
            <List disablePadding sx={{ display: 'grid', gap: 1.5 }}>
              {stores.map(({ id, code, title, address }) => (
                <Card key={id} component="li">
                  <ListRow
                    inItem
                    icon={StorefrontOutlined}
                    title={title}
                    details={address}
                    disabled={choose.busy}
                    onClick={() => choose.run(id)}
                    testId={`branch-${code ?? id}`}
                  />
                </Card>
              ))}
            </List>
          </Stack>
        )}
      </Loaded>
    </Page>
  )
}
