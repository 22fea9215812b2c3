/*
 * Shows one guardian with their status and the steps open to the user: approve, ask for consent,
 * send a chat message, replace the link or stop. Which buttons appear is decided by the fields of
 * the guardian passed in, not worked out here. Approving runs at once, replacing the link asks for
 * confirmation first, and stopping needs a reason from a second sheet.
 */
import WhatsApp from '@mui/icons-material/WhatsApp'
import { Button, Card, Typography } from '@mui/material'
import { useState } from 'react'
import { Link } from 'react-router'
import { gateTexts } from '../../../catalog/gate-texts'
import { ActionRow } from '../../../ui/ActionRow'
import { askConfirmation } from '../../../ui/confirm'
import { useAction } from '../../../ui/core'
import { openWhatsAppChat } from '../../../ui/whatsapp-chat'
import type { GuardianCard as Guardian, GuardianList } from '../guardian-list'
import { ReasonSheet } from './ReasonSheet'

interface GuardianCardProps {
  guardian: Guardian
  /**
   * Needed only for the path of the consent page: guardian g1 of occupant o1 leads to
   * /wali/o1/persetujuan/g1.
   */
  occupantId: string
  revokeReasons: GuardianList['revokeReasons']
}

/** A guardian with where they stand and what comes next. */
export function GuardianCard({ guardian, occupantId, revokeReasons }: GuardianCardProps) {
  const { id, title, phone, isMinor, status, chat, askLabel } = guardian
  // Each action has its own busy flag, which disables just its own button; a running approval
  // doesn't block stopping the guardian.
  const approve = useAction((core) => core.guardians.approve)
  const rotate = useAction((core) => core.guardians.rotateLink, gateTexts.waliRotated)
  const revoke = useAction((core) => core.guardians.revoke)
  const [isStopping, setStopping] = useState(false)
  // Confirmed beforehand because it can't be taken back for the guardian: the link they hold stops
  // opening, and they are cut off until the new one is sent.
  const askAndRotate = async () => {
    const isSure = await askConfirmation({
      title: 'Ganti tautan wali?',
      text: 'Tautan lama tidak bisa dibuka lagi. Kirim tautan baru ke wali sesudahnya.',
      yes: 'Ganti tautan',
      testId: 'wali-rotate-yes',
    })
    // Without a yes nothing runs and the old link stays.
    if (isSure) rotate.run(id)
  }
  // Runs only from the reason sheet, so a guardian is not revoked from this card without a reason;
  // closing that sheet changes nothing.
  const stop = (reason: string) => {
    // The sheet goes before the action starts, so a second reason can't be picked meanwhile, and
    // the stop button on the card stays disabled until the action ends.
    setStopping(false)
    revoke.run(id, reason)
  }
  return (
    <Card sx={{ px: 2, pt: 1.5 }} data-testid={`wali-${id}`}>
      <Typography component="h2" sx={{ fontWeight: 700, overflowWrap: 'anywhere' }}>
        {title}
      </Typography>
      {phone && <Typography color="textSecondary">{phone}</Typography>}
      {isMinor && <Typography color="textSecondary">{gateTexts.waliMinor}</Typography>}
      <Typography sx={{ pt: 0.5, pb: 0.5 }} data-testid={`wali-status-${id}`}>
        {status}
      </Typography>
      <ActionRow>
        {guardian.canApprove && (
          <Button
            variant="contained"
            disabled={approve.busy}
            onClick={() => approve.run(id)}
            data-testid={`wali-approve-${id}`}
          >
            {gateTexts.waliApprove}
          </Button>
        )}
        {askLabel && (
          <Button
            variant="contained"
            component={Link}
            to={`/wali/${occupantId}/persetujuan/${id}`}
            data-testid={`wali-ask-${id}`}
          >
            {askLabel}
          </Button>
        )}
        {chat && (
          <Button
            variant="outlined"
            startIcon={<WhatsApp />}
            onClick={() => openWhatsAppChat(chat.phone, chat.text)}
            data-testid={`wali-wa-${id}`}
          >
            {gateTexts.waliSend}
          </Button>
        )}
        {guardian.canRotate && (
          <Button disabled={rotate.busy} onClick={askAndRotate} data-testid={`wali-rotate-${id}`}>
            {gateTexts.waliRotate}
          </Button>
        )}
        {guardian.canStop && (
          <Button
            color="warning"
            disabled={revoke.busy}
            onClick={() => setStopping(true)}
            data-testid={`wali-stop-${id}`}
          >
            {gateTexts.waliStop}
          </Button>
        )}
      </ActionRow>
      {isStopping && (
        <ReasonSheet
          title={gateTexts.waliStopWhy}
          reasons={revokeReasons}
          onPick={stop}
          onClose={() => setStopping(false)}
          testId="wali-stop"
        />
      )}
    </Card>
  )
}
