/*
 * Lists payments that were noted but not stored, each with a button to try again and one to throw
 * the note away. Both work by the key of the note, and dropping asks first because the payment is
 * then not recorded.
 */
import { Alert, AlertTitle, Button, Stack } from '@mui/material'
import { askConfirmation } from '../../../ui/confirm'
import { useAction } from '../../../ui/core'
import { shortDateText } from '../../../values/days'
import type { FailedPayment } from '../payments/noted-payments'

/** Money that was taken and could not be stored must not be forgotten. */
export function FailedPayments({ failed }: { failed: readonly FailedPayment[] }) {
  // One action serves all rows, so while one payment is being stored the retry buttons of the
  // others are disabled too. The same holds for drop.
  const store = useAction((core) => core.payments.storeNotedPayment, 'Pembayaran tersimpan')
  const drop = useAction((core) => core.payments.undoPayment, 'Catatan pembayaran dibuang')
  const askToDrop = async (key: string, title: string) => {
    const isSure = await askConfirmation({
      title: 'Buang catatan pembayaran?',
      text: `${title} tidak akan tercatat. Buang hanya kalau uangnya sudah dikembalikan atau dicatat ulang.`,
      yes: 'Buang',
    })
    // Without a yes the note stays as it is.
    if (isSure) await drop.run(key)
  }
  return failed.map(({ key, title, day, problem }) => (
    <Alert key={key} severity="error" sx={{ mb: 1.5 }} data-testid="pay-failed">
      <AlertTitle>{title} belum tersimpan</AlertTitle>
      {shortDateText(day)}: {problem}
      <Stack direction="row" spacing={1} sx={{ mt: 1 }}>
        <Button size="small" disabled={store.busy} onClick={() => store.run(key)}>
          Coba lagi
        </Button>
        <Button
          size="small"
          color="error"
          disabled={drop.busy}
          onClick={() => askToDrop(key, title)}
        >
          Buang
        </Button>
      </Stack>
    </Alert>
  ))
}
