/*
 * Offers up to two buttons on a tenant's page, one to take money still owed and one to hand a
 * balance back, each opening its own dialog. Both dialogs let the user choose a method, ask the
 * cash guard before a cash payment starts, and send the amount that was on screen along with the
 * request. Taking a debt may be done in parts and from the tenant's own credit; giving back is for
 * the whole balance and needs a PIN.
 */
import { Button, Stack, Typography } from '@mui/material'
import { type ReactNode, useState } from 'react'
import { useCashReceiptGuard } from '../../../pos/cash/screens/cash-receipt-guard'
import { FormDialog } from '../../../ui/FormDialog'
import { required, useForm } from '../../../ui/form'
import { MoneyField } from '../../../ui/inputs'
import { OptionChips } from '../../../ui/OptionChips'
import { PinField } from '../../../ui/PinField'
import { rupiahText } from '../../../values/money'
import type { TenantPage } from '../tenant-page'

type Money = NonNullable<TenantPage['money']>

interface SettleBalanceProps {
  customerId: string
  money: Money
}

/** What a tenant owes beside their bills, and what goes back to them once they have left. */
export function SettleBalance({ customerId, money: { take, giveBack } }: SettleBalanceProps) {
  // Holds the opened dialog as an element, with the figures it had when the button was pressed.
  // Fresh data for the page does not change an open dialog, so the amount it sends as shown is the
  // one the user really saw.
  const [dialog, setDialog] = useState<ReactNode>()
  const asked = { customerId, onClose: () => setDialog(undefined) }
  // Has to stay below the state above, because React needs the same hooks on every render. An open
  // dialog goes away too once neither amount is left.
  if (!take && !giveBack) return null
  return (
    <Stack spacing={1} sx={{ mb: 2 }}>
      {take && (
        <Button
          variant="contained"
          onClick={() => setDialog(<TakeDebtDialog take={take} {...asked} />)}
          data-testid="tenant-take-debt"
        >
          Terima sisa {rupiahText(take.owedIdr)}
        </Button>
      )}
      {giveBack && (
        <Button
          variant="outlined"
          onClick={() => setDialog(<ReturnBalanceDialog giveBack={giveBack} {...asked} />)}
          data-testid="tenant-return-balance"
        >
          Kembalikan saldo {rupiahText(giveBack.amountIdr)}
        </Button>
      )}
      {dialog}
    </Stack>
  )
}

interface DialogProps {
  customerId: string
  onClose: () => void
}

/** Only cash needs a shift. */
function useMayPay() {
  const mayTakeCash = useCashReceiptGuard()
  // The guard is not called for any other method, so a transfer or a payment from credit starts
  // without a shift.
  return async (method: string) => method !== 'CASH' || mayTakeCash()
}

function TakeDebtDialog({
  customerId,
  take: { owedIdr, creditIdr, methods },
  onClose,
}: DialogProps & { take: NonNullable<Money['take']> }) {
  // Credit comes first when there is some; at zero the dialog opens on cash.
  const [method, setMethod] = useState(creditIdr > 0 ? 'SALDO' : 'CASH')
  const mayPay = useMayPay()
  // Credit can pay neither more than there is nor more than is owed. With 300,000 owed and 120,000
  // of credit the limit is 120,000; with 500,000 of credit it is 300,000. For other methods it is
  // the whole debt. It is worked out again on each render, so the check below follows a change of
  // method.
  const mostIdr = method === 'SALDO' ? Math.min(owedIdr, creditIdr) : owedIdr
  const form = useForm(
    { amountIdr: mostIdr },
    {
      // Reads the method chosen at the time of saving, not the one the dialog opened with.
      mayStart: () => mayPay(method),
      save: (core, { amountIdr }) =>
        core.tenants.takeDebt(customerId, { amountIdr, method, shownIdr: owedIdr }),
      doneText: 'Pembayaran dicatat',
      onSaved: onClose,
    },
  )
  return (
    <FormDialog
      form={form}
      title="Terima sisa di luar tagihan"
      submit="Simpan"
      testId="debt-ok"
      onClose={onClose}
    >
      <MoneyField
        label="Jumlah diterima"
        testId="debt-amount"
        {...form.money('amountIdr', {
          help: `Sisanya ${rupiahText(owedIdr)}. Boleh sebagian.`,
          check: (amount) =>
            (amount < 1 && 'Isi nominal') ||
            (amount > mostIdr && `Paling banyak ${rupiahText(mostIdr)}`),
        })}
      />
      <OptionChips options={methods} value={method} onChange={setMethod} testId="debt-method" />
      {method === 'SALDO' && (
        <Typography variant="body2" color="textSecondary">
          Saldo penghuni {rupiahText(creditIdr)}
        </Typography>
      )}
    </FormDialog>
  )
}

function ReturnBalanceDialog({
  customerId,
  giveBack: { amountIdr, methods },
  onClose,
}: DialogProps & { giveBack: NonNullable<Money['giveBack']> }) {
  const [method, setMethod] = useState('CASH')
  const mayPay = useMayPay()
  const form = useForm(
    { pin: '' },
    {
      mayStart: () => mayPay(method),
      // No amount is typed here: the shown balance goes along, and a balance that has changed
      // since is refused instead of being paid out unseen.
      save: (core, { pin }) =>
        core.tenants.returnBalance(customerId, { method, shownIdr: amountIdr, pin }),
      doneText: 'Saldo dikembalikan',
      onSaved: onClose,
    },
  )
  return (
    <FormDialog
      form={form}
      title={`Kembalikan saldo ${rupiahText(amountIdr)}?`}
      submit="Kembalikan"
      testId="balance-ok"
      onClose={onClose}
    >
      <Typography>Cara mengembalikan</Typography>
      <OptionChips options={methods} value={method} onChange={setMethod} testId="balance-method" />
      <PinField
        label="PIN untuk mengembalikan saldo"
        testId="balance-pin"
        {...form.secret('pin', { check: required })}
      />
    </FormDialog>
  )
}
