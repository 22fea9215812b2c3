/*
 * Lists announcements in two groups, running and finished, and offers the ways to send a new one.
 * Component loads the list and passes it on to Announcements, which adds the emergency button and
 * the two sections. The right to post decides over both that button and the floating one; without
 * it the page is only for reading.
 */
import CampaignOutlined from '@mui/icons-material/CampaignOutlined'
import CrisisAlert from '@mui/icons-material/CrisisAlert'
import InfoOutlined from '@mui/icons-material/InfoOutlined'
import PriorityHigh from '@mui/icons-material/PriorityHigh'
import { Box, Card, List, ListItemIcon, Typography } from '@mui/material'
import { AddButton } from '../../../ui/AddButton'
import { useCore } from '../../../ui/core'
import { ListRow } from '../../../ui/ListRow'
import { Loaded } from '../../../ui/Loaded'
import { Page } from '../../../ui/Page'
import { PaddedSectionTitle } from '../../../ui/rows'
import type { AnnouncementList, AnnouncementRow } from '../announcement-list'
import { EmergencyButton } from './EmergencyButton'

export function Component() {
  // Until the list has loaded, data is undefined and the floating button stays away.
  const announcements = useCore((core) => core.announcements.list)
  return (
    <Page
      title="Pengumuman"
      width={720}
      floating={
        announcements.data?.canPost && (
          <AddButton label="Tulis" icon={CampaignOutlined} to="tulis" testId="ann-new" />
        )
      }
    >
      <Loaded from={announcements}>{(list) => <Announcements {...list} />}</Loaded>
    </Page>
  )
}

/**
 * The empty notice needs both groups to be empty. With one group filled, the other leaves itself
 * out.
 */
const Announcements = ({ canPost, active, finished }: AnnouncementList) => (
  <>
    {canPost && (
      <Box sx={{ mb: 1.5 }}>
        <EmergencyButton />
      </Box>
    )}
    {active.length + finished.length === 0 && <NoAnnouncements />}
    <Section title="Sedang berlaku" rows={active} />
    <Section title="Sudah selesai" rows={finished} />
  </>
)

/**
 * Without rows this gives false, for which React draws nothing, so no title stands above an empty
 * card. The id of a row serves as its link, relative to this page.
 */
const Section = ({ title, rows }: { title: string; rows: readonly AnnouncementRow[] }) =>
  rows.length > 0 && (
    <>
      <PaddedSectionTitle>{title}</PaddedSectionTitle>
      <Card>
        <List disablePadding>
          {rows.map((row) => (
            <ListRow
              key={row.id}
              leading={<LevelIcon {...row} />}
              title={row.title}
              details={row.details}
              to={row.id}
              testId={`ann-${row.id}`}
            />
          ))}
        </List>
      </Card>
    </>
  )

/**
 * An emergency keeps its icon after it has ended, but is red only while it is active.
 */
function LevelIcon({ level, active }: AnnouncementRow) {
  // A level other than these two gets the information icon, INFO included.
  const Icon = level === 'DARURAT' ? CrisisAlert : level === 'PENTING' ? PriorityHigh : InfoOutlined
  return (
    <ListItemIcon>
      <Icon color={level === 'DARURAT' && active ? 'error' : 'inherit'} />
    </ListItemIcon>
  )
}

/**
 * Names the three levels to somebody who has not yet seen an announcement here.
 */
const NoAnnouncements = () => (
  <Box sx={{ display: 'grid', justifyItems: 'center', gap: 1, p: 3, textAlign: 'center' }}>
    <CampaignOutlined color="primary" sx={{ fontSize: 48 }} />
    <Typography component="p" variant="subtitle1" sx={{ fontWeight: 600 }}>
      Belum ada pengumuman
    </Typography>
    <Typography color="textSecondary">
      Kabar Info, Penting, dan DARURAT tampil di tautan penghuni.
    </Typography>
  </Box>
)
