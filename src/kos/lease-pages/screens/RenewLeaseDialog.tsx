/*
 * Lets the user pick how long to renew a lease, shows what each length would mean, and saves the
 * choice. The offers are loaded first, and what is shown, topped up and saved is all looked up
 * through the same function, so they cannot disagree. Saving returns the message for the tenant,
 * which is opened in the chat once the dialog has closed.
 */
import { Checkbox, FormControlLabel, Stack, Typography } from '@mui/material'
import { useCashReceiptGuard } from '../../../pos/cash/screens/cash-receipt-guard'
import { useFreshCore } from '../../../ui/core'
import { FormDialog } from '../../../ui/FormDialog'
import { useForm } from '../../../ui/form'
import { OptionChips } from '../../../ui/OptionChips'
import { openWhatsAppChat } from '../../../ui/whatsapp-chat'
import { errorText } from '../../../values/app-error'
import { shortDateText } from '../../../values/days'
import { rupiahText } from '../../../values/money'
import { leasePeriodLabel } from '../../leases/lease-period-text'
import type { RenewalOffer } from '../../leases/renewal-api'

/**
 * An offer needs its length in this list to get a chip. If only 12 and 3 are offered, the chips
 * for 6, 1 and 0 drop out.
 */
const periods = [12, 6, 3, 1, 0].map((value) => ({ value, label: leasePeriodLabel(value) }))

/** Renews a lease for a length that is chosen here, and then writes to the tenant. */
export function RenewLeaseDialog({ leaseId, onClose }: { leaseId: string; onClose: () => void }) {
  const offers = useFreshCore((core) => core.leases.renewalOffers, leaseId)
  const mayTakeCash = useCashReceiptGuard()
  // Before the next tenant comes, only some lengths may fit in.
  const offerOf = (months: number) =>
    offers.data?.find((offer) => offer.months === months) ?? offers.data?.[0]
  // The sum is worked out from the offer and never stored. With the box ticked and 300,000 short
  // it is 300,000, and it falls to 0 when another length is chosen that lacks nothing, even though
  // the tick stays.
  const topUpOf = ({ months, paysRest }: { months: number; paysRest: boolean }) =>
    paysRest ? (offerOf(months)?.depositShortfallIdr ?? 0) : 0
  // The form starts at 12 even if that is not offered. The first offer then stands in for it, in
  // the chips and the lines as well as in the save.
  const form = useForm(
    { months: 12, paysRest: false },
    {
      // A top-up is paid in cash, so the guard is asked only when there is one.
      mayStart: async (typed) => topUpOf(typed) === 0 || mayTakeCash(),
      save: (core, typed) =>
        core.leases.renew(leaseId, {
          months: offerOf(typed.months)?.months ?? typed.months,
          depositTopUpIdr: topUpOf(typed),
        }),
      // Notes that come back from the save are added as further sentences, and without any the
      // first text stands alone.
      doneText: ({ quotaNotes }) => ['Kontrak diperpanjang', ...quotaNotes].join('. '),
      onSaved: ({ phone, text }) => {
        onClose()
        openWhatsAppChat(phone, text)
      },
    },
  )
  const { values, set } = form
  // After a failed load no offer counts, which disables the button and leaves just the error to
  // read.
  const offer = offers.isError ? undefined : offerOf(values.months)
  return (
    <FormDialog
      form={form}
      title="Perpanjang kontrak"
      submit="Perpanjang"
      disabled={!offer}
      testId="renew-ok"
      onClose={onClose}
    >
      <Stack useFlexGap spacing={2} data-testid="renew-dialog">
        <OptionChips
          options={periods.filter(
            ({ value }) => !offers.data || offers.data.some(({ months }) => months === value),
          )}
          value={offer?.months ?? values.months}
          onChange={(months) => set({ months })}
          testId="renew"
        />
        {offers.isError && <Typography role="alert">{errorText(offers.error)}</Typography>}
        {offer && (
          <Stack useFlexGap spacing={0.5}>
            {offerLines(offer).map((line) => (
              <Typography key={line}>{line}</Typography>
            ))}
            {offer.depositShortfallIdr > 0 && (
              <FormControlLabel
                control={<Checkbox />}
                label={`Kekurangan deposit ${rupiahText(offer.depositShortfallIdr)} dibayar tunai sekarang`}
                checked={values.paysRest}
                onChange={(_, paysRest) => set({ paysRest })}
                data-testid="renew-topup"
              />
            )}
          </Stack>
        )}
      </Stack>
    </FormDialog>
  )
}

/**
 * Each line also serves as its own key in the list, so no two may be alike.
 */
function offerLines(offer: RenewalOffer) {
  const { months, startOn, endOn, monthlyIdr, periodPriceIdr } = offer
  const end = endOn ? ` sampai ${shortDateText(endOn)}` : ', bulanan terus'
  // Below two months the monthly rent is shown, from there on the price of the whole period. A
  // deposit line for 0 turns into false and is filtered out, so with 500,000 moved and no surplus
  // three lines remain.
  return [
    `Mulai ${shortDateText(startOn)}${end}`,
    months < 2
      ? `Sewa per bulan ${rupiahText(monthlyIdr)}`
      : `Sewa ${leasePeriodLabel(months)} ${rupiahText(periodPriceIdr)}`,
    offer.depositMovedIdr > 0 &&
      `Deposit ${rupiahText(offer.depositMovedIdr)} pindah ke kontrak baru.`,
    offer.depositSurplusIdr > 0 && `${rupiahText(offer.depositSurplusIdr)} jadi saldo penghuni.`,
  ].filter((line) => line !== false)
}
