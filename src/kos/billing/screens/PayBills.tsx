/*
 * Takes a payment for one bill or for a tenant, also ahead of the next bill. The core gives the
 * bills, the ticked ids and the methods; the form suggests an amount from them and follows each
 * tick and change of method until an amount is typed. Saving only notes the payment, after which
 * the form is locked and the undo bar shows. Once the payment has results, the receipts take the
 * place of everything else.
 */
import SaveOutlined from '@mui/icons-material/SaveOutlined'
import {
  Alert,
  Box,
  Button,
  Card,
  Checkbox,
  FormControlLabel,
  Stack,
  Typography,
} from '@mui/material'
import { useNavigate } from 'react-router'
import { PayTo } from '../../../admin/business/screens/PayTo'
import { useCashReceiptGuard } from '../../../pos/cash/screens/cash-receipt-guard'
import { useCore, useFreshCore } from '../../../ui/core'
import { useForm } from '../../../ui/form'
import { MoneyField } from '../../../ui/inputs'
import { EmptyMessage, Loaded } from '../../../ui/Loaded'
import { OptionChips } from '../../../ui/OptionChips'
import { PageForm } from '../../../ui/PageForm'
import { PaddedSectionTitle } from '../../../ui/rows'
import { rupiahText } from '../../../values/money'
import { sumOf } from '../../../values/sum-of'
import type { EarlyRent } from '../early-rent'
import type { BillToPay, PayFor, PayForm } from '../pay-form'
import { PaidBills } from './PaidBills'
import { UndoBar } from './UndoBar'
import { type UndoablePayment, useUndoablePayment } from './undoable-payment'

export function PayBills({ payFor }: { payFor: PayFor }) {
  // The loaded values become the starting values of the form below.
  const start = useFreshCore((core) => core.bills.payForm, payFor)
  const payment = useUndoablePayment()
  // Comes before the form, so a finished payment shows its receipts whatever the form's data now
  // says.
  if (payment.results) return <PaidBills results={payment.results} />
  return (
    <Loaded from={start}>
      {(loaded) => (
        <Stack component="section" sx={{ flex: 1 }}>
          <BillsForm start={loaded} payment={payment} canChange={'customerId' in payFor} />
          {payment.pendingIdr !== undefined && (
            <UndoBar amountIdr={payment.pendingIdr} payment={payment} />
          )}
        </Stack>
      )}
    </Loaded>
  )
}

const dueOf = (bills: readonly BillToPay[]) => sumOf(bills, ({ dueIdr }) => dueIdr)

/**
 * Payment comes from the parent because the form, the undo bar and the receipts must all follow
 * the same one.
 */
interface BillsFormProps {
  start: PayForm
  payment: UndoablePayment
  /** Whether another tenant may be chosen. */
  canChange: boolean
}

function BillsForm({
  start: { customerId, early, heldUpText, lastPaidText, bills, chosenIds, methods },
  payment,
  canChange,
}: BillsFormProps) {
  const navigate = useNavigate()
  const guard = useCashReceiptGuard()
  const mayTakeCash = useCore((core) => core.cash.mayTakeCash)
  // Goes through the bills and not the ids, so an id from a draft whose bill is no longer offered
  // drops out, and the order is that of the bills.
  const chosenOf = (ids: readonly string[]) => bills.filter(({ id }) => ids.includes(id))
  /** A draft may name one that was switched off since. */
  const offered = (method: string) =>
    methods.some(({ code }) => code === method) ? method : (methods[0]?.code ?? '')
  // The part of these bills that the tenant's credit will pay.
  const coveredOf = (some: readonly BillToPay[]) => sumOf(some, ({ coveredIdr }) => coveredIdr)
  /** All that is due, or what the tenant's credit or deposit has of it; credit pays its part by itself. */
  const payable = (due: readonly BillToPay[], method: string) => {
    // Defined only for a method that draws on money already held for the tenant. Others, such as
    // cash, have none.
    const availableIdr = methods.find(({ code }) => code === method)?.availableIdr
    if (availableIdr !== undefined) {
      // Due 500,000 with 200,000 available suggests 200,000. With 0 available the limit becomes
      // infinite, so the suggestion is the full 500,000 and not 0.
      return Math.min(dueOf(due), availableIdr || Number.POSITIVE_INFINITY)
    }
    // Due 500,000 with 200,000 covered by credit suggests 300,000. If credit covers all of it the
    // difference is 0, and the full amount due is suggested instead.
    return dueOf(due) - coveredOf(due) || dueOf(due)
  }
  const firstMethod = methods[0]?.code ?? ''
  // The draft is kept per tenant, and under another name for paying early, so an amount typed for
  // the next bill does not turn up among bills that are due.
  const form = useForm(
    {
      ids: chosenIds,
      amountIdr: early ? early.amountIdr : payable(chosenOf(chosenIds), firstMethod),
      method: firstMethod,
    },
    {
      draft: early ? `bayar-awal/${customerId}` : `bayar/${customerId}`,
      // Works from the values it is handed and repeats the checks on ids and method, since both
      // may come from an older draft.
      save: async (core, { ids, amountIdr, method }) => {
        const invoiceIds = chosenOf(ids).map(({ id }) => id)
        // Early only if nothing is ticked. As soon as a bill is chosen the money goes to that
        // bill, even when the tenant could pay ahead.
        const isEarly = early !== undefined && invoiceIds.length === 0
        // The key belongs to this payment and not to this call, so a repeated save is sent under
        // the same key.
        await core.payments.notePayment({
          invoiceIds: isEarly ? [early.billId] : invoiceIds,
          amountIdr,
          method: offered(method),
          idempotencyKey: payment.key,
          isEarly,
        })
        return amountIdr
      },
      onSaved: payment.begin,
    },
  )
  // Must stay below the hooks above, which have to run in the same order on every render.
  if (bills.length === 0 && !early) return <EmptyMessage>Tagihan ini sudah lunas.</EmptyMessage>

  // From here on the ids and the method are taken through the same filters as in save, so what is
  // shown agrees with what would be sent.
  const chosen = chosenOf(form.values.ids)
  const isEarly = early !== undefined && chosen.length === 0
  const method = offered(form.values.method)
  const isPending = payment.pendingIdr !== undefined
  const tick = (id: string, isChosen: boolean) => {
    // Starts from the bills really chosen, which clears out stale ids, and removes this one first
    // so that it can't be in the list twice.
    const ids = chosen.map((bill) => bill.id).filter((other) => other !== id)
    const next = isChosen ? [...ids, id] : ids
    const due = chosenOf(next)
    // A tick always suggests the amount anew, also over a typed one. With 500,000 ticked and
    // another bill of 100,000 added, it becomes 600,000 if no credit covers any of it. Unticking
    // the last bill goes back to the early amount, if there is one.
    form.set({
      ids: next,
      amountIdr: early && due.length === 0 ? early.amountIdr : payable(due, method),
    })
  }
  const choose = (next: string) => {
    // An amount that differs from the suggestion for the current method counts as typed and
    // survives the change. If 300,000 was suggested, 300,000 is replaced by the new method's
    // suggestion while 250,000 stays.
    const isTyped = form.values.amountIdr !== payable(chosen, method)
    form.set({ method: next, ...(!isTyped && { amountIdr: payable(chosen, next) }) })
  }
  const props: typeof form.props = {
    ...form.props,
    // Puts the question about taking cash in front of the form's own submit.
    onSubmit: async (event) => {
      // Only a plain false stops here. While the answer is still loading it is undefined, and the
      // form submits as usual.
      if (mayTakeCash.data !== false) return form.props.onSubmit(event)
      // The form's own handler is not called on this path, so the browser must be kept from
      // submitting the page itself. Nothing is saved in this pass.
      event.preventDefault()
      await guard()
    },
  }
  return (
    <PageForm
      form={{ ...form, props }}
      submit={isPending ? undefined : 'Simpan & kirim kuitansi'}
      icon={SaveOutlined}
      testId="pay-save"
    >
      <Box inert={isPending} data-testid="pay-form" sx={{ ...(isPending && { opacity: 0.5 }) }}>
        {early && isEarly && (
          <ForNextBill early={early} heldUpText={heldUpText} hasLater={bills.length > 0} />
        )}
        {early && bills.length > 0 && <PaddedSectionTitle>Belum waktunya</PaddedSectionTitle>}
        {bills.length > 0 && (
          <>
            <Card sx={{ px: 2, py: 0.5 }}>
              {bills.map((bill) => (
                <BillTick
                  key={bill.id}
                  bill={bill}
                  isChosen={chosen.includes(bill)}
                  onChange={(isChosen) => tick(bill.id, isChosen)}
                />
              ))}
            </Card>
            <Typography sx={{ my: 1.5, px: 2, fontWeight: 600 }}>
              {!isEarly && `Dipilih: ${rupiahText(dueOf(chosen))}`}
            </Typography>
          </>
        )}
        {lastPaidText && (
          <Typography sx={{ px: 2, mb: 2 }} data-testid="pay-last">
            {lastPaidText}
          </Typography>
        )}
        {method !== 'SALDO' && coveredOf(bills) > 0 && (
          <Alert severity="info" sx={{ mb: 2 }} data-testid="pay-credit">
            Penghuni ini punya saldo {rupiahText(coveredOf(bills))}. Saldo otomatis membayar
            sisanya.
          </Alert>
        )}
        <MoneyField
          label="Jumlah diterima"
          fullWidth
          testId="pay-amount"
          {...form.money('amountIdr', {
            // Gives a message if the amount will not do, and false if it will. Paying early needs
            // just an amount of at least 1; otherwise a bill must be ticked as well.
            check: (amount) =>
              isEarly
                ? amount < 1 && 'Isi jumlah yang diterima'
                : (amount < 1 || !chosen.length) && 'Pilih tagihan dan isi jumlah',
            help: isEarly ? undefined : 'Boleh sebagian. Lebih dari tagihan jadi saldo.',
          })}
        />
        <PaddedSectionTitle>Cara bayar</PaddedSectionTitle>
        <OptionChips
          options={methods.map(({ code, label, availableText }) => ({
            value: code,
            label: availableText ? `${label} (${availableText})` : label,
          }))}
          value={method}
          onChange={choose}
          testId="pay-method"
        />
        <PayTo method={method} />
        {methods.length === 1 && (
          <Typography variant="body2" color="textSecondary" sx={{ mt: 1 }}>
            Uang tunai masuk laci shift Anda dan disetor saat tutup shift.
          </Typography>
        )}
        {canChange && (
          <Button
            onClick={() => navigate('/terima-bayar', { replace: true })}
            sx={{ mt: 2 }}
            data-testid="pay-other"
          >
            Pilih penghuni lain
          </Button>
        )}
      </Box>
    </PageForm>
  )
}

/**
 * The text for money that comes before its bill.
 */
interface ForNextBillProps {
  early: EarlyRent
  heldUpText: string | undefined
  /** Beside bills that are there before their time. */
  hasLater: boolean
}

/**
 * A given heldUpText takes over the sentence: it replaces the remark that all is paid, speaks of
 * that bill instead of the next one, and hides the advice to renew the lease.
 */
const ForNextBill = ({
  early: { title, creditText, needsRenewal, lacksUse },
  heldUpText,
  hasLater,
}: ForNextBillProps) => (
  <Box sx={{ mb: 2 }} data-testid="pay-early">
    <Typography sx={{ px: 2, pb: 1.5, fontWeight: 600 }}>{title}</Typography>
    <Alert severity="info">
      {heldUpText ??
        (hasLater ? 'Tagihan sampai sekarang sudah lunas' : 'Semua tagihannya sudah lunas')}
      . Uang ini jadi saldo dan otomatis membayar{' '}
      {heldUpText ? 'tagihan itu begitu terbit' : 'tagihan berikutnya'}.
      {needsRenewal &&
        !heldUpText &&
        ' Perpanjang kontraknya dulu: tanpa itu tidak ada tagihan berikutnya.'}
      {creditText && ` Saldo sekarang ${creditText}.`}
      {lacksUse && ' Pemakaian menurut meteran belum termasuk.'}
    </Alert>
  </Box>
)

/**
 * Holds no state of its own: the tick is derived from the form's ids, and a change goes back up
 * with the new value.
 */
interface BillTickProps {
  bill: BillToPay
  isChosen: boolean
  onChange: (isChosen: boolean) => void
}

const BillTick = ({ bill, isChosen, onChange }: BillTickProps) => (
  <FormControlLabel
    data-testid={`pay-bill-${bill.number}`}
    control={<Checkbox checked={isChosen} onChange={(_, next) => onChange(next)} />}
    label={
      <>
        <Typography>{bill.title}</Typography>
        <Typography variant="body2" color="textSecondary">
          {bill.details}
        </Typography>
      </>
    }
    sx={{ minHeight: 56, py: 0.5, mr: 0, width: '100%' }}
  />
)
