/*
 * Takes the PIN and then ends the move-out with the refund method and room state decided on the
 * page. The guard goes to the form as `mayStart`, and the form calls `save` with what was typed.
 * After a success the dialog closes, the draft goes, and if money went back a WhatsApp chat with
 * the text for it is opened.
 */
import { Typography } from '@mui/material'
import { useCashReceiptGuard } from '../../../pos/cash/screens/cash-receipt-guard'
import { useAction } from '../../../ui/core'
import { forgetDrafts } from '../../../ui/draft'
import { FormDialog } from '../../../ui/FormDialog'
import { required, useForm } from '../../../ui/form'
import { PinField } from '../../../ui/PinField'
import { openWhatsAppChat } from '../../../ui/whatsapp-chat'
import type { MoveOutPage } from '../move-out-page'
import type { Decisions } from './use-decisions'

interface FinishDialogProps {
  page: MoveOutPage
  decisions: Decisions
  onClose: () => void
}

/** The last question before money moves; the tenant hears of what went back to them. */
export function FinishDialog({ page, decisions, onClose }: FinishDialogProps) {
  const { leaseId, sentence, endText } = page
  const { refundMethod, roomAfter } = decisions
  const mayStart = useCashReceiptGuard()
  // Run only from `onSaved`, so the text is fetched once the finish is stored.
  const tell = useAction((core) => async () => {
    const { phone, text } = await core.moveOuts.returnedText(leaseId)
    await openWhatsAppChat(phone, text)
  })
  const form = useForm(
    { pin: '' },
    {
      mayStart,
      save: (core, { pin }) => core.moveOuts.finish(leaseId, { refundMethod, roomAfter, pin }),
      doneText: 'Hitung keluar selesai',
      onSaved(refundIdr) {
        onClose()
        // The same key as in `useDecisions`. A save leaves the room choice in that draft, so it
        // has to be cleared here.
        forgetDrafts(`move-out/${leaseId}`)
        if (refundIdr > 0) tell.run()
      },
    },
  )
  return (
    <FormDialog
      form={form}
      title="Selesaikan hitung keluar?"
      submit="Lanjut"
      testId="mo-confirm"
      onClose={onClose}
    >
      <Typography>{sentence}</Typography>
      <Typography>
        {endText} {roomAfter === 'PERBAIKAN' ? 'masuk perbaikan' : 'kosong'}.
      </Typography>
      <PinField
        label="PIN untuk mengembalikan deposit"
        testId="mo-pin"
        {...form.secret('pin', { check: required })}
      />
    </FormDialog>
  )
}
