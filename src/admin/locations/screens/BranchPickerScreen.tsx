import ChevronRight from '@mui/icons-material/ChevronRight'
import StorefrontOutlined from '@mui/icons-material/StorefrontOutlined'
import { Card, ListItemButton, ListItemIcon, ListItemText, Stack, Typography } from '@mui/material'
import { useAction, useCore } from '../../../ui/core'
import { Loaded } from '../../../ui/Loaded'
import { Page } from '../../../ui/Page'

/** Asked once on a phone of a store with several branches, before anyone signs in. */
export function BranchPickerScreen() {
  const picker = useCore(['branch-picker'], (core) => core.branches.picker())
  const choose = useAction((core) => core.branches.choose)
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
              Pemilik bisa memindahkannya nanti di Pengaturan → Cabang.
            </Typography>
            {stores.map(({ id, code, title, address }) => (
              <Card key={id}>
                <ListItemButton
                  disabled={choose.busy}
                  onClick={() => choose.run(id)}
                  data-testid={`branch-${code ?? id}`}
                >
                  <ListItemIcon>
                    <StorefrontOutlined />
                  </ListItemIcon>
                  <ListItemText primary={title} secondary={address} />
                  <ChevronRight color="action" />
                </ListItemButton>
              </Card>
            ))}
          </Stack>
        )}
      </Loaded>
    </Page>
  )
}
