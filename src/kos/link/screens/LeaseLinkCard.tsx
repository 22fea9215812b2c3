/*
 * Shows the links of a lease's tenants and lets staff send, copy or replace them, or put the
 * agreement on them. What may be done is decided before it gets here: the links object carries the
 * texts, and its canRotate and canPublish flags decide which buttons appear. While there is a sync
 * note, that note takes the place of all links and leads to the sync page. Changes go through
 * useAction, whose busy flag disables the button that started them.
 */
import Autorenew from '@mui/icons-material/Autorenew'
import ContentCopy from '@mui/icons-material/ContentCopy'
import DescriptionOutlined from '@mui/icons-material/DescriptionOutlined'
import WhatsApp from '@mui/icons-material/WhatsApp'
import { Box, Button, Card, IconButton, Stack, Typography } from '@mui/material'
import { ActionRow } from '../../../ui/ActionRow'
import { askConfirmation } from '../../../ui/confirm'
import { useAction } from '../../../ui/core'
import { ListRow } from '../../../ui/ListRow'
import { PaddedSectionTitle } from '../../../ui/rows'
import { showSnack } from '../../../ui/snackbar'
import { openWhatsAppChat } from '../../../ui/whatsapp-chat'
import type { LeaseLinks, OccupantLink } from '../lease-link'

interface LeaseLinkCardProps {
  leaseId: string
  links: LeaseLinks
}

/** For the page of a lease: what its tenants open on their own phones. */
export const LeaseLinkCard = ({ leaseId, links }: LeaseLinkCardProps) => (
  <section data-testid="lease-links">
    <PaddedSectionTitle>Tautan penghuni</PaddedSectionTitle>
    <Card>
      {links.syncNote ? (
        <ListRow inItem title={links.syncNote} to="/sinkronisasi" testId="lease-link-sync" />
      ) : (
        <Stack spacing={2} sx={{ p: 2 }}>
          {links.occupants.map((occupant) => (
            <Occupant key={occupant.id} occupant={occupant} />
          ))}
          {links.agreement && <Agreement leaseId={leaseId} agreement={links.agreement} />}
        </Stack>
      )}
    </Card>
  </section>
)

/**
 * An occupant without a link still shows the title and details, which leaves only the row of
 * buttons away.
 */
const Occupant = ({ occupant: { id, title, details, link } }: { occupant: OccupantLink }) => (
  <Box data-testid={`lease-link-${id}`}>
    <Typography>{title}</Typography>
    <Typography variant="body2" color="textSecondary" sx={{ overflowWrap: 'anywhere' }}>
      {details}
    </Typography>
    {link && <LinkActions occupantId={id} link={link} />}
  </Box>
)

interface LinkActionsProps {
  occupantId: string
  /**
   * Taken from OccupantLink so that both change together; null is ruled out because Occupant
   * renders the buttons only when there is a link.
   */
  link: NonNullable<OccupantLink['link']>
}

function LinkActions({ occupantId, link }: LinkActionsProps) {
  const rotate = useAction((core) => core.leaseLinks.rotate, 'Tautan diganti')
  const copy = async () => {
    await navigator.clipboard.writeText(link.url)
    // Comes after the awaited write, so a copy that the browser refuses is not reported as done.
    showSnack('Tautan disalin')
  }
  const askAndRotate = async () => {
    // Asks first because a new link makes the old one useless after the next sync, and the tenant
    // has to be sent the new one.
    const isSure = await askConfirmation({
      title: 'Ganti tautan?',
      text: 'Tautan lama tidak bisa dibuka lagi setelah sinkron. Kirim tautan baru ke penghuni.',
      yes: 'Ganti',
      testId: 'lease-link-rotate-yes',
    })
    // The action takes the occupant's id, not the link: what is replaced is the link of this one
    // person, and the others on the lease keep theirs.
    if (isSure) rotate.run(occupantId)
  }
  return (
    <Stack direction="row" spacing={0.5} sx={{ pt: 1 }}>
      <Button
        variant="outlined"
        startIcon={<WhatsApp />}
        onClick={() => openWhatsAppChat(link.phone, link.text)}
        data-testid="lease-link-wa"
        sx={{ flex: 1, px: 1 }}
      >
        Kirim lewat WA
      </Button>
      <IconButton aria-label="Salin tautan" onClick={copy} data-testid="lease-link-copy">
        <ContentCopy />
      </IconButton>
      {link.canRotate && (
        <IconButton
          aria-label="Ganti tautan"
          disabled={rotate.busy}
          onClick={askAndRotate}
          data-testid="lease-link-rotate"
        >
          <Autorenew />
        </IconButton>
      )}
    </Stack>
  )
}

interface AgreementProps {
  leaseId: string
  agreement: NonNullable<LeaseLinks['agreement']>
}

/**
 * The text is shown in any case, and the button only when canPublish is set. Unlike a link, the
 * agreement belongs to the lease, so publishing takes the lease id.
 */
function Agreement({ leaseId, agreement: { text, canPublish } }: AgreementProps) {
  const publish = useAction(
    (core) => core.leaseLinks.publishAgreement,
    'Perjanjian sudah ada di tautan penghuni',
  )
  return (
    <div>
      <Typography>{text}</Typography>
      {canPublish && (
        <ActionRow>
          <Button
            variant="outlined"
            startIcon={<DescriptionOutlined />}
            disabled={publish.busy}
            onClick={() => publish.run(leaseId)}
            data-testid="lease-link-agreement"
          >
            Kirim perjanjian ke tautan
          </Button>
        </ActionRow>
      )}
    </div>
  )
}
