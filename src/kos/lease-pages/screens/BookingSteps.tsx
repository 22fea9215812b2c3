/*
 * Offers the steps open to a booking: a later day, keeping or returning the money, and another
 * message to the tenant. A single state names the dialog that is open, so two can never stand open
 * together. Keeping and returning share one guard and one dialog, and differ only in their texts
 * and in a flag at the save. The message needs no dialog and goes straight to the chat.
 */
import WhatsApp from '@mui/icons-material/WhatsApp'
import { Button } from '@mui/material'
import { useState } from 'react'
import { useCashReceiptGuard } from '../../../pos/cash/screens/cash-receipt-guard'
import { AskDayDialog } from '../../../ui/AskDayDialog'
import { AskTextDialog } from '../../../ui/AskTextDialog'
import { useAction } from '../../../ui/core'
import { openWhatsAppChat } from '../../../ui/whatsapp-chat'
import type { Day } from '../../../values/days'

interface BookingStepsProps {
  leaseId: string
  bookedUntil: Day
  /** Whether there is money to give back or to keep. */
  hasMoney: boolean
}

/**
 * The last two are also the keys of the texts at the end, so a new way to cancel needs an entry
 * there.
 */
type Step = 'extend' | 'forfeit' | 'refund'

/** What can be done with a booking, but for making a lease of it. */
export function BookingSteps({ leaseId, bookedUntil, hasMoney }: BookingStepsProps) {
  const mayTakeCash = useCashReceiptGuard()
  const [step, setStep] = useState<Step>()
  const cancel = async (how: Step) => {
    // With money in the booking the guard is asked before the dialog opens, for keeping as well as
    // for returning. If it says no, no step is set and nothing opens.
    if (!hasMoney || (await mayTakeCash())) setStep(how)
  }
  // The text is fetched at every press, so none is reused from before the day was extended.
  const chat = useAction((core) => async () => {
    const { phone, text } = await core.leases.bookingChat(leaseId)
    await openWhatsAppChat(phone, text)
  })
  return (
    <>
      <Button variant="outlined" onClick={() => setStep('extend')} data-testid="lease-extend">
        Perpanjang tanggal
      </Button>
      <Button variant="outlined" onClick={() => cancel('forfeit')} data-testid="lease-forfeit">
        Hanguskan
      </Button>
      <Button variant="outlined" onClick={() => cancel('refund')} data-testid="lease-refund">
        Kembalikan
      </Button>
      <Button
        variant="outlined"
        startIcon={<WhatsApp />}
        disabled={chat.busy}
        onClick={() => chat.run()}
      >
        WA tanda jadi
      </Button>
      {step === 'extend' && (
        <AskDayDialog
          title="Perpanjang tanggal"
          label="Kamar disimpan sampai"
          startDay={bookedUntil}
          save={(core, day) => core.leases.extendBooking(leaseId, day)}
          doneText={() => 'Tanggal diperpanjang'}
          onClose={() => setStep(undefined)}
        />
      )}
      {(step === 'forfeit' || step === 'refund') && (
        <AskTextDialog
          {...cancelTexts[step]}
          label="Alasan"
          emptyText="Alasan wajib diisi"
          save={(core, reason) => core.leases.cancelBooking(leaseId, step === 'forfeit', reason)}
          onClose={() => setStep(undefined)}
        />
      )}
    </>
  )
}

const cancelTexts = {
  forfeit: { title: 'Hanguskan tanda jadi?', doneText: 'Tanda jadi hangus' },
  refund: { title: 'Kembalikan tanda jadi?', doneText: 'Tanda jadi dikembalikan' },
}
