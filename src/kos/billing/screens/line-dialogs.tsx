/*
 * Dialogs that change the lines of a bill: add a charge or discount, remove a line, reduce a late
 * fee. Amounts are typed as positive whole rupiah and checked against their limit in the form
 * before the core is called. Removing and the PIN step borrow the dialogs of `ask-dialogs`. Each
 * dialog closes through the `onClose` of its caller once the change is stored.
 */
import { TextField } from '@mui/material'
import { useState } from 'react'
import { FormDialog } from '../../../ui/FormDialog'
import { useForm } from '../../../ui/form'
import { MoneyField } from '../../../ui/inputs'
import { rupiahText } from '../../../values/money'
import { OwnPinDialog, ReasonDialog } from './ask-dialogs'

interface BillDialogProps {
  invoiceId: string
  onClose: () => void
}

interface AmountWithText {
  amountIdr: number
  text: string
}

/** A line that somebody adds by hand: a charge, or a discount up to an amount, with its reason. */
export function AddLineDialog({
  invoiceId,
  discountableIdr,
  onClose,
}: BillDialogProps & { discountableIdr?: number }) {
  // The mere presence of a limit makes this a discount, so it is compared with undefined and not
  // tested for truth. A limit of 0 still means a discount, one for which no amount is accepted.
  const isDiscount = discountableIdr !== undefined
  const form = useForm<AmountWithText, unknown>(
    { amountIdr: 0, text: '' },
    {
      // A discount goes out without a code and with its sign turned, a charge with the fixed code
      // for manual fees. The typed text serves both as the label on the bill and as the note.
      save: (core, { amountIdr, text }) =>
        core.payments.addInvoiceLine({
          invoiceId,
          ...(isDiscount ? discount(amountIdr) : { amountIdr, kind: 'FEE', code: 'FEE:manual' }),
          label: text,
          note: text,
        }),
      doneText: isDiscount ? 'Potongan ditambahkan' : 'Baris ditambahkan',
      onSaved: onClose,
    },
  )
  return (
    <FormDialog
      form={form}
      title={isDiscount ? 'Potongan' : 'Tambah baris'}
      submit="Simpan"
      testId="line-ok"
      onClose={onClose}
    >
      <TextField
        label={isDiscount ? 'Alasan' : 'Nama baris'}
        placeholder={isDiscount ? 'mis. kipas rusak 5 hari' : 'mis. kunci hilang'}
        autoFocus
        slotProps={{ htmlInput: { 'data-testid': 'line-label', maxLength: 120 } }}
        {...form.text('text', { check: isDiscount ? reasonProblem : nameProblem })}
      />
      <MoneyField
        label="Nominal"
        testId="line-amount"
        {...form.money('amountIdr', {
          // The first problem found is the one shown. With 200,000 left to discount, 0 asks for an
          // amount, 250,000 names the limit and exactly 200,000 passes. A charge has no upper
          // limit here.
          check: (amount) =>
            amountProblem(amount) ||
            (isDiscount &&
              amount > discountableIdr &&
              `Tagihannya hanya ${rupiahText(discountableIdr)}`),
        })}
      />
    </FormDialog>
  )
}

/**
 * The user types 50,000 and the line carries -50,000, so it lowers the sum of the bill.
 */
const discount = (amountIdr: number) => ({ amountIdr: -amountIdr, kind: 'DISCOUNT' })

/**
 * These checks give `false` for valid input and the message otherwise, which is why they can be
 * chained with `||`.
 */
const nameProblem = (text: string) => !text.trim() && 'Isi nama baris'
const reasonProblem = (text: string) => text.trim().length < 3 && 'Isi alasan, minimal 3 huruf'
const amountProblem = (amount: number) => amount < 1 && 'Isi nominal'

/**
 * Passes no `minLength`, so unlike a discount a line can be removed with the reason left empty.
 */
export const RemoveLineDialog = ({
  line,
  onClose,
}: Pick<BillDialogProps, 'onClose'> & { line: { id: string; label: string } }) => (
  <ReasonDialog
    title={`Hapus baris "${line.label}"?`}
    submit="Hapus"
    save={(core, reason) => core.payments.removeInvoiceLine(line.id, reason)}
    doneText="Baris dihapus"
    onSaved={onClose}
    onClose={onClose}
  />
)

/** Money that the house gives up takes a reason and one's own PIN. */
export function WaiveLateFeeDialog({
  invoiceId,
  maxIdr,
  onClose,
}: BillDialogProps & { maxIdr: number }) {
  // Decides which step is shown: undefined means the form for reason and amount, a value means the
  // PIN dialog. It keeps the answers of the first step until the PIN is there.
  const [asked, setAsked] = useState<AmountWithText>()
  // Saving this form stores nothing. It hands the typed values on to `setAsked`, and only the PIN
  // step calls the core. The amount starts at the whole fee, so waiving all of it needs only a
  // reason.
  const form = useForm<AmountWithText, AmountWithText>(
    { amountIdr: maxIdr, text: '' },
    { save: async (_, typed) => typed, onSaved: setAsked },
  )
  // Has to stay below the hooks above: React needs the same hooks to be called on each render,
  // whichever step is shown.
  if (asked) {
    return (
      <OwnPinDialog
        title="PIN untuk menghapus denda"
        save={(core, pin) =>
          core.payments.reduceLateFee({
            invoiceId,
            amountIdr: asked.amountIdr,
            reason: asked.text,
            pin,
          })
        }
        doneText="Denda dikurangi"
        onClose={onClose}
      />
    )
  }
  return (
    <FormDialog
      form={form}
      title="Hapus / kurangi denda"
      submit="Simpan"
      testId="line-ok"
      onClose={onClose}
    >
      <TextField
        label="Alasan"
        placeholder="mis. penghuni sakit"
        autoFocus
        slotProps={{ htmlInput: { 'data-testid': 'line-label' } }}
        {...form.text('text', { check: reasonProblem })}
      />
      <MoneyField
        label="Nominal"
        testId="line-amount"
        {...form.money('amountIdr', {
          // Accepts 1 up to and including `maxIdr`. With a fee of 30,000, 10,000 reduces it,
          // 30,000 clears it and 30,001 is refused.
          check: (amount) =>
            amountProblem(amount) || (amount > maxIdr && 'Lebih besar dari dendanya'),
        })}
      />
    </FormDialog>
  )
}
