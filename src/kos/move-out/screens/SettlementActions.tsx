/*
 * Offers the steps of a settlement in their order: save, then send or sign, then finish. Before
 * the save its button stands alone in the bottom bar. Afterwards it moves up, outlined, next to
 * sending and signing, and the bar holds the finish button if the page allows finishing. These
 * buttons are disabled while the page shown is older than the last choice, so nobody acts on
 * outdated figures.
 */
import DrawOutlined from '@mui/icons-material/DrawOutlined'
import SaveOutlined from '@mui/icons-material/SaveOutlined'
import WhatsApp from '@mui/icons-material/WhatsApp'
import { Button, Stack, Typography } from '@mui/material'
import { useState } from 'react'
import { useAction } from '../../../ui/core'
import { BottomBar } from '../../../ui/Page'
import { askSignature } from '../../../ui/signature/ask-signature'
import { openWhatsAppChat } from '../../../ui/whatsapp-chat'
import type { MoveOutPage } from '../move-out-page'
import { FinishDialog } from './FinishDialog'
import type { Decisions } from './use-decisions'

interface SettlementActionsProps {
  page: MoveOutPage
  /**
   * The screen renders this only for a page that has actions, so null needs no handling here.
   */
  actions: NonNullable<MoveOutPage['actions']>
  decisions: Decisions
  /** Of what was saved when the page began. */
  savedHash: string
  isCurrent: boolean
  onSaved: () => void
}

/** What is next stands at the bottom edge: to save, and then to finish. */
export function SettlementActions({
  page,
  actions: { isSaved, hasChanged, canFinish },
  decisions,
  savedHash,
  isCurrent,
  onSaved,
}: SettlementActionsProps) {
  // The dialog is mounted only while this is true, so its form is set up anew at each opening.
  const [isFinishing, setFinishing] = useState(false)
  const save = useAction((core) => core.moveOuts.save, 'Rincian disimpan')
  const keep = async () => {
    // `roomAfter` isn't saved here, as it goes with `finish`. `onSaved` needs a truthy result, so
    // a save that fails leaves the draft in place.
    const { choices, refundMethod } = decisions
    if (await save.run(page.leaseId, choices, refundMethod, savedHash)) onSaved()
  }
  // One element for two places, of which `isSaved` picks one, so it is never shown twice.
  const saveButton = (
    <Button
      fullWidth
      variant={isSaved ? 'outlined' : 'contained'}
      startIcon={<SaveOutlined />}
      disabled={save.busy || !isCurrent}
      onClick={keep}
      data-testid="mo-save"
    >
      Simpan rincian
    </Button>
  )
  return (
    <>
      {isSaved && (
        <Stack spacing={1} sx={{ pb: 3 }}>
          <Send page={page} disabled={!isCurrent} />
          <Sign page={page} disabled={!isCurrent} />
          {saveButton}
        </Stack>
      )}
      {(!isSaved || canFinish) && (
        <BottomBar>
          {hasChanged && (
            <Typography variant="body2" color="textSecondary" sx={{ pb: 1 }}>
              Rincian berubah. Simpan dulu sebelum dikirim atau diselesaikan.
            </Typography>
          )}
          {isSaved ? (
            <Button
              fullWidth
              variant="contained"
              // It takes the place of the other button, which a thumb may have tapped twice.
              disabled={!isCurrent || save.busy}
              onClick={() => setFinishing(true)}
              data-testid="mo-finish"
            >
              Selesaikan & kembalikan
            </Button>
          ) : (
            saveButton
          )}
        </BottomBar>
      )}
      {isFinishing && (
        <FinishDialog page={page} decisions={decisions} onClose={() => setFinishing(false)} />
      )}
    </>
  )
}

interface StepProps {
  page: MoveOutPage
  disabled: boolean
}

function Send({ page: { leaseId, holderName }, disabled }: StepProps) {
  // The settlement is marked as sent only if opening the chat gave a truthy answer; otherwise
  // nothing is recorded.
  const send = useAction((core) => async () => {
    const { phone, text } = await core.moveOuts.summary(leaseId)
    if (await openWhatsAppChat(phone, text)) await core.moveOuts.markSent(leaseId)
  })
  return (
    <Button
      variant="outlined"
      startIcon={<WhatsApp />}
      disabled={send.busy || disabled}
      onClick={() => send.run()}
      data-testid="mo-send"
    >
      Kirim rincian ke {holderName}
    </Button>
  )
}

function Sign({ page: { leaseId, holderName: name, sentence: statement }, disabled }: StepProps) {
  const sign = useAction(
    (core) => async () => {
      const title = 'Penghuni setuju dengan rincian'
      const signed = await askSignature({ title, statement, name })
      // Without a signature this returns the falsy `signed`: `agree` isn't called, and the done
      // text below is empty. The name recorded is the one returned from signing, not `holderName`.
      return signed && core.moveOuts.agree(leaseId, signed.png, signed.name)
    },
    (agreementId) => (agreementId ? 'Persetujuan dicatat' : ''),
  )
  return (
    <Button
      variant="outlined"
      startIcon={<DrawOutlined />}
      disabled={sign.busy || disabled}
      onClick={() => sign.run()}
      data-testid="mo-sign"
    >
      Setuju di tempat
    </Button>
  )
}
