/*
 * Shows the three ways to get help: report a problem, look at one's own reports, or chat with the
 * team on WhatsApp. The texts about the reports and the chat come from helpPage in the core, and
 * the rows appear once Loaded has them. Below the rows stand the support hours.
 */
import ChatOutlined from '@mui/icons-material/ChatOutlined'
import ConfirmationNumberOutlined from '@mui/icons-material/ConfirmationNumberOutlined'
import SupportAgentOutlined from '@mui/icons-material/SupportAgentOutlined'
import { Card, List, Stack } from '@mui/material'
import { useNavigate } from 'react-router'
import { useCore } from '../../../ui/core'
import { ListRow } from '../../../ui/ListRow'
import { Loaded } from '../../../ui/Loaded'
import { Page } from '../../../ui/Page'
import { openWhatsAppChat } from '../../../ui/whatsapp-chat'
import { supportWhatsApp } from '../../../values/identity'
import { SupportHours } from './SupportHours'
import { type ReportStart, supportPaths } from './support-paths'

export function Component() {
  // Supplies two texts: reports is the line under "Laporan saya", with unread replies before the
  // plain count, and chat holds the phone as shown and the opening message. The chat itself is
  // opened with the unformatted supportWhatsApp.
  const page = useCore((core) => core.support.helpPage)
  const navigate = useNavigate()
  // Hands over the source "help", under which the form keeps its general draft rather than one
  // tied to an error.
  const report = () =>
    navigate(supportPaths.newReport, { state: { source: 'help' } satisfies ReportStart })
  return (
    <Page title="Bantuan">
      <Loaded from={page}>
        {({ reports, chat }) => (
          <Stack spacing={3}>
            <Card>
              <List disablePadding>
                <ListRow
                  icon={SupportAgentOutlined}
                  title="Lapor kendala"
                  details="Ceritakan apa yang terjadi. Tim Dravio akan membalas di sini."
                  onClick={report}
                  testId="support-help-report"
                />
                <ListRow
                  icon={ConfirmationNumberOutlined}
                  title="Laporan saya"
                  details={reports}
                  to={supportPaths.reports}
                  testId="support-help-list"
                />
                <ListRow
                  icon={ChatOutlined}
                  title="Chat WhatsApp tim Dravio"
                  details={chat.phone}
                  onClick={() => openWhatsAppChat(supportWhatsApp, chat.text)}
                  testId="support-help-wa"
                />
              </List>
            </Card>
            <SupportHours />
          </Stack>
        )}
      </Loaded>
    </Page>
  )
}
