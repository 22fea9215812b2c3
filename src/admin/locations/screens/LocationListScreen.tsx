import ArchiveOutlined from '@mui/icons-material/ArchiveOutlined'
import EditOutlined from '@mui/icons-material/EditOutlined'
import ExpandMore from '@mui/icons-material/ExpandMore'
import StorefrontOutlined from '@mui/icons-material/StorefrontOutlined'
import SwapHoriz from '@mui/icons-material/SwapHoriz'
import WarehouseOutlined from '@mui/icons-material/WarehouseOutlined'
import {
  Accordion,
  AccordionDetails,
  AccordionSummary,
  Alert,
  Button,
  Card,
  CardContent,
  ListItem,
  ListItemButton,
  ListItemIcon,
  ListItemText,
  Stack,
  type SvgIcon,
  Typography,
} from '@mui/material'
import { useState } from 'react'
import { Link } from 'react-router'
import { AddButton } from '../../../ui/AddButton'
import { useCore } from '../../../ui/core'
import { Loaded } from '../../../ui/Loaded'
import { Page } from '../../../ui/Page'
import { PaddedSectionTitle } from '../../../ui/rows'
import type { BranchList } from '../location-list'
import { MoveDeviceDialog } from './MoveDeviceDialog'

export function Component() {
  const list = useCore(['branches'], (core) => core.branches.list())
  return (
    <Page
      title="Cabang"
      width={760}
      floating={
        list.data?.canManage && (
          <AddButton label="Tambah cabang" to="/cabang/baru" testId="branch-add" />
        )
      }
    >
      <Loaded from={list}>
        {(view) => (
          <>
            <DeviceBranch {...view} />
            {view.withoutCode.length > 0 && (
              <Alert severity="info" sx={{ mt: 2 }}>
                Isi kode cabang untuk {view.withoutCode.join(', ')} agar nomor dokumennya memakai
                kode cabang (mis. CMH-H2-20261019-0007). Tanpa kode, nomor tetap memakai format
                lama.
              </Alert>
            )}
            <PaddedSectionTitle>Daftar cabang</PaddedSectionTitle>
            <Stack spacing={1}>
              {view.branches.map(({ id, key, title, details, isWarehouse }) => (
                <Card key={id}>
                  <BranchRow
                    icon={isWarehouse ? WarehouseOutlined : StorefrontOutlined}
                    title={title}
                    details={details}
                    editPath={view.canManage ? `/cabang/${id}` : undefined}
                    testId={`branch-row-${key}`}
                  />
                </Card>
              ))}
            </Stack>
            <ArchivedBranches {...view} />
          </>
        )}
      </Loaded>
    </Page>
  )
}

function DeviceBranch({ here, syncOn, moveChoices }: BranchList) {
  const [moving, setMoving] = useState(false)
  return (
    <Card>
      <CardContent>
        <Typography color="textSecondary">Cabang HP ini</Typography>
        <Typography variant="h6" component="p">
          {here}
        </Typography>
        <Typography variant="body2" color="textSecondary" sx={{ mt: 0.5 }}>
          {syncOn
            ? 'Order, kas, shift, stok, dan laporan di HP ini dicatat untuk cabang ini.'
            : 'Nyalakan sinkronisasi agar HP di cabang lain berbagi data toko yang sama.'}
        </Typography>
        {moveChoices.length > 0 && (
          <Button
            variant="outlined"
            startIcon={<SwapHoriz />}
            onClick={() => setMoving(true)}
            data-testid="branch-move-device"
            sx={{ mt: 2 }}
          >
            Pindahkan HP ini
          </Button>
        )}
      </CardContent>
      {moving && <MoveDeviceDialog choices={moveChoices} onClose={() => setMoving(false)} />}
    </Card>
  )
}

const ArchivedBranches = ({ archived, canManage }: BranchList) =>
  archived.length > 0 && (
    <Card sx={{ mt: 2 }}>
      <Accordion elevation={0} disableGutters data-testid="branch-archived">
        <AccordionSummary expandIcon={<ExpandMore />}>
          Diarsipkan ({archived.length})
        </AccordionSummary>
        <AccordionDetails sx={{ p: 0 }}>
          {archived.map(({ id, key, title, archivedAt }) => (
            <BranchRow
              key={id}
              icon={ArchiveOutlined}
              title={title}
              details={`Diarsipkan ${archivedAt} · riwayat & laporan tetap tersimpan`}
              editPath={canManage ? `/cabang/${id}` : undefined}
              testId={`branch-row-${key}`}
            />
          ))}
        </AccordionDetails>
      </Accordion>
    </Card>
  )

interface BranchRowProps {
  icon: typeof SvgIcon
  title: string
  details: string
  /** Without it the row only shows. */
  editPath: string | undefined
  testId: string
}

function BranchRow({ icon: Icon, title, details, editPath, testId }: BranchRowProps) {
  const content = (
    <>
      <ListItemIcon>
        <Icon />
      </ListItemIcon>
      <ListItemText primary={title} secondary={details} />
    </>
  )
  return editPath ? (
    <ListItemButton component={Link} to={editPath} data-testid={testId}>
      {content}
      <EditOutlined color="action" sx={{ ml: 1 }} />
    </ListItemButton>
  ) : (
    <ListItem component="div" data-testid={testId}>
      {content}
    </ListItem>
  )
}
