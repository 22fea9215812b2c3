/*
 * Shows one announcement with its text, its rooms and what was heard from each. Component loads
 * the page by the id in the address, and Announcement lays it out with buttons to copy the text or
 * close the announcement. The told rooms are kept once in Announcement: each card adds to them
 * after writing to a room, and NextRoomBar at the bottom works with the same record.
 */
import CheckCircleOutlined from '@mui/icons-material/CheckCircleOutlined'
import CloudUploadOutlined from '@mui/icons-material/CloudUploadOutlined'
import ContentCopyOutlined from '@mui/icons-material/ContentCopyOutlined'
import { Button, Card, List, Stack, Typography } from '@mui/material'
import { useParams } from 'react-router'
import { useAction, useCore } from '../../../ui/core'
import { ListRow } from '../../../ui/ListRow'
import { Loaded } from '../../../ui/Loaded'
import { Page } from '../../../ui/Page'
import { PaddedSectionTitle } from '../../../ui/rows'
import { showSnack } from '../../../ui/snackbar'
import { VirtualList } from '../../../ui/VirtualList'
import type { AnnouncementPage } from '../announcement-page'
import { AnsweringRoomCard } from './AnsweringRoomCard'
import { alarm } from './HomeEmergencies'
import { NextRoomBar, useToldRooms } from './next-room'
import { useJustSent } from './sent-announcement'

export function Component() {
  const { id = '' } = useParams()
  const announcement = useCore((core) => core.announcements.page, id)
  // The general word stands in until the page has loaded.
  const title = announcement.data?.levelLabel ?? 'Pengumuman'
  // The hook comes first in the condition so that it runs on every render; behind the && it could
  // be skipped, which React does not allow. While the page still loads, toldNobody is unknown and
  // does not hold back the title for a sent announcement.
  const wasSent = useJustSent() && !announcement.data?.toldNobody
  // The key gives another id a fresh Announcement, so state kept inside it does not carry over
  // from the one shown before.
  return (
    <Page title={wasSent ? 'Sesudah dikirim' : title} width={720}>
      <Loaded from={announcement}>{(page) => <Announcement key={id} page={page} />}</Loaded>
    </Page>
  )
}

function Announcement({ page }: { page: AnnouncementPage }) {
  const told = useToldRooms()
  // When toldNobody has a text and the announcement is not over, copying for the group is the main
  // thing to do, so that notice and a filled button come before the text. Otherwise the text comes
  // first with a plain button, which goes away once it is over. The bar for the next room needs
  // both the right to write and a room that has not answered.
  return (
    <Stack component="section" sx={{ flex: 1 }}>
      {page.toldNobody && !page.isOver ? (
        <>
          <Typography sx={{ fontWeight: 700 }} data-testid="ack-told-nobody">
            {page.toldNobody}
          </Typography>
          <CopyButton text={page.shareText} isFirst />
          <Text page={page} />
        </>
      ) : (
        <>
          <Text page={page} />
          {!page.isOver && <CopyButton text={page.shareText} />}
        </>
      )}
      <PaddedSectionTitle>
        <span data-testid="ack-count">{page.countText}</span>
      </PaddedSectionTitle>
      <VirtualList
        id={`ack-rooms-${page.id}`}
        items={page.rooms}
        keyOf={({ unitId }) => unitId}
        height={() => 72}
        gap={8}
      >
        {(room) => <AnsweringRoomCard room={room} page={page} onTold={told.add} />}
      </VirtualList>
      {page.canClose && <CloseButton page={page} />}
      {page.canWrite && page.unanswered > 0 && <NextRoomBar id={page.id} told={told} />}
    </Stack>
  )
}

/**
 * The red banner depends on active, while the row of advice depends on isOver; both are for
 * emergencies only.
 */
const Text = ({ page }: { page: AnnouncementPage }) => (
  <>
    {page.isEmergency && page.active && (
      <Card sx={{ ...alarm, p: 2, mb: 1 }} data-testid="ack-banner">
        <Typography sx={{ fontWeight: 700 }}>DARURAT: {page.title}</Typography>
      </Card>
    )}
    <Card>
      <List disablePadding>
        <ListRow title={page.title} details={page.body} />
        {page.offlineNote && (
          <ListRow icon={CloudUploadOutlined} title={page.offlineNote} testId="ack-offline" />
        )}
        {page.isEmergency && !page.isOver && (
          <ListRow title="Urutan saran: (1) kirim ke grup WA kos, (2) telepon kamar yang belum menjawab." />
        )}
      </List>
    </Card>
  </>
)

function CopyButton({ text, isFirst }: { text: string; isFirst?: boolean }) {
  // The message waits for the clipboard, so it does not claim a copy that was not made.
  const copy = async () => {
    await navigator.clipboard.writeText(text)
    showSnack('Tersalin. Tempel di grup WA kos.')
  }
  return (
    <Button
      fullWidth
      variant={isFirst ? 'contained' : 'outlined'}
      startIcon={<ContentCopyOutlined />}
      onClick={copy}
      sx={{ mt: 1.5, mb: isFirst ? 2 : 0 }}
      data-testid="ack-copy-group"
    >
      Salin untuk grup WA kos
    </Button>
  )
}

function CloseButton({ page: { id, isEmergency } }: { page: AnnouncementPage }) {
  const close = useAction(
    (core) => core.announcements.close,
    isEmergency ? 'DARURAT ditutup' : 'Pengumuman ditutup',
  )
  // Disabled while the closing runs, so that a second tap does not start another.
  return (
    <Button
      fullWidth
      variant="outlined"
      startIcon={<CheckCircleOutlined />}
      disabled={close.busy}
      onClick={() => close.run(id)}
      sx={{ my: 2 }}
      data-testid="ack-close"
    >
      {isEmergency ? 'Keadaan sudah aman, tutup DARURAT' : 'Tutup pengumuman'}
    </Button>
  )
}
