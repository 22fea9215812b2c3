/*
 * Lists the branches, with the one this device belongs to on top and the archived ones folded away
 * at the bottom. A single query feeds all three parts, and its canManage flag decides where a row
 * leads and whether a branch can be added. Moving the device starts in a dialog on this page;
 * adding and editing are links to other pages.
 */
import ArchiveOutlined from '@mui/icons-material/ArchiveOutlined'
import EditOutlined from '@mui/icons-material/EditOutlined'
import ExpandMore from '@mui/icons-material/ExpandMore'
import MapOutlined from '@mui/icons-material/MapOutlined'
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
  List,
  Typography,
} from '@mui/material'
import { useState } from 'react'
import { directoryProfilePath } from '../../../directory/listing/screens/paths'
import { AddButton } from '../../../ui/AddButton'
import { useCore } from '../../../ui/core'
import { ListRow } from '../../../ui/ListRow'
import { Loaded } from '../../../ui/Loaded'
import { Page } from '../../../ui/Page'
import { PaddedSectionTitle } from '../../../ui/rows'
import type { LocationList } from '../location-list'
import { MoveDeviceDialog } from './MoveDeviceDialog'

/**
 * Depends on no props, so one element is built up front and shared by the rows.
 */
const editMark = <EditOutlined color="action" sx={{ ml: 1 }} />
/**
 * For readers without canManage, whose rows lead at most to the public profile.
 */
const mapMark = <MapOutlined color="action" sx={{ ml: 1 }} />

export function Component() {
  // The page frame is drawn before the data arrives, so the add button stays away until canManage
  // is known. A row's target is settled in order: the edit page with canManage, otherwise the
  // public profile with mayEditProfile, otherwise undefined, which leaves the row without a link.
  // The notice about missing codes joins the names into one sentence and disappears when
  // withoutCode is empty.
  const list = useCore((core) => core.locations.list)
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
            <DeviceLocation {...view} />
            {view.withoutCode.length > 0 && (
              <Alert severity="info" sx={{ mt: 2 }}>
                Isi kode cabang untuk {view.withoutCode.join(', ')} agar nomor dokumennya memakai
                kode cabang (mis. CMH-H2-20261019-0007). Tanpa kode, nomor tetap memakai format
                lama.
              </Alert>
            )}
            <PaddedSectionTitle>Daftar cabang</PaddedSectionTitle>
            <List disablePadding sx={{ display: 'grid', gap: 1 }}>
              {view.locations.map(({ id, key, title, details, isWarehouse, mayEditProfile }) => (
                <Card key={id} component="li">
                  <ListRow
                    inItem
                    icon={isWarehouse ? WarehouseOutlined : StorefrontOutlined}
                    title={title}
                    details={details}
                    to={
                      view.canManage
                        ? `/cabang/${id}`
                        : mayEditProfile
                          ? directoryProfilePath(id)
                          : undefined
                    }
                    trailing={view.canManage ? editMark : mapMark}
                    testId={`branch-row-${key}`}
                  />
                </Card>
              ))}
            </List>
            <ArchivedLocations {...view} />
          </>
        )}
      </Loaded>
    </Page>
  )
}

/**
 * The text under the branch name depends on syncOn: with sync on it says where records are booked,
 * with sync off it asks for sync to be turned on. The button to move is left out when moveChoices
 * is empty, so the dialog can't be opened without a choice.
 */
function DeviceLocation({ here, syncOn, moveChoices }: LocationList) {
  // The dialog is mounted only while this is true, so it starts afresh at each opening, and
  // closing it discards whatever state it held.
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

/**
 * Without archived branches this gives false, which React draws as nothing; a bare length of 0
 * would appear on the page as "0". An archived branch opens at the same address as an active one,
 * and without canManage its row has no link. The count in the heading can be read without
 * unfolding the list.
 */
const ArchivedLocations = ({ archived, canManage }: LocationList) =>
  archived.length > 0 && (
    <Card sx={{ mt: 2 }}>
      <Accordion elevation={0} disableGutters data-testid="branch-archived">
        <AccordionSummary expandIcon={<ExpandMore />}>
          Diarsipkan ({archived.length})
        </AccordionSummary>
        <AccordionDetails sx={{ p: 0 }}>
          <List disablePadding>
            {archived.map(({ id, key, title, archivedAt }) => (
              <ListRow
                key={id}
                icon={ArchiveOutlined}
                title={title}
                details={`Diarsipkan ${archivedAt} · riwayat & laporan tetap tersimpan`}
                to={canManage ? `/cabang/${id}` : undefined}
                trailing={editMark}
                testId={`branch-row-${key}`}
              />
            ))}
          </List>
        </AccordionDetails>
      </Accordion>
    </Card>
  )
