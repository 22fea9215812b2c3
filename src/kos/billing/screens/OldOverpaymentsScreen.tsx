/*
 * Lists old overpayments and lets each be settled in one of two ways: put into the cash as tenant
 * credit, or marked as already counted in a shift's difference. Each card sends its payment id
 * with one of two codes to the same core method. The list itself holds no state about what was
 * decided; it shows what the core gives.
 */
import { Box, Button, Card, Stack, Typography } from '@mui/material'
import { methodLabel } from '../../../pos/cash/method-labels'
import { useAction, useCore } from '../../../ui/core'
import { EmptyMessage, Loaded } from '../../../ui/Loaded'
import { Page } from '../../../ui/Page'
import { shortDateTimeText } from '../../../values/days'
import { rupiahText } from '../../../values/money'
import type { OldOverpayment } from '../payments/old-overpayments'

/**
 * Used both in the explanation and on the button, so the text quoted above the list matches the
 * button to press.
 */
const COUNTED = 'Sudah tercatat lewat selisih Setor'

/** Where the owner says what became of money that no account ever got. */
export function Component() {
  const overpayments = useCore((core) => core.payments.oldOverpayments)
  return (
    <Page title="Kelebihan bayar lama" width={760}>
      <Loaded from={overpayments}>
        {(list) => (
          <Stack spacing={1.5}>
            <Typography variant="body2">
              Kelebihan bayar ini dicatat sebelum ada Titipan penghuni: sudah jadi saldo penghuni,
              tetapi uangnya belum masuk kas. Bila uangnya sudah ikut terhitung sebagai selisih
              lebih saat Setor, pilih "{COUNTED}" supaya tidak tercatat dua kali.
            </Typography>
            {list.length === 0 && (
              <EmptyMessage>Semua kelebihan bayar lama sudah diputuskan.</EmptyMessage>
            )}
            {list.map((overpayment) => (
              <Overpayment key={overpayment.paymentId} overpayment={overpayment} />
            ))}
          </Stack>
        )}
      </Loaded>
    </Page>
  )
}

/**
 * Each card has its own two actions, so a running decision blocks the buttons of this card and not
 * those of the others.
 */
function Overpayment({ overpayment }: { overpayment: OldOverpayment }) {
  const { paymentId, number, tenantName, at, method, excessIdr } = overpayment
  const excess = rupiahText(excessIdr)
  // The selector returns a function that already holds the payment id and the code, which is why
  // run is called without arguments.
  const intoCash = useAction(
    (core) => () => core.payments.resolveOldOverpayment(paymentId, 'KAS'),
    `${excess} dimasukkan ke kas sebagai Titipan penghuni`,
  )
  const counted = useAction(
    (core) => () => core.payments.resolveOldOverpayment(paymentId, 'SETOR'),
    'Ditandai sudah tercatat lewat selisih Setor',
  )
  // The two answers exclude each other: money that was already counted must not be put into the
  // cash again. So either running action disables both buttons.
  const busy = intoCash.busy || counted.busy
  return (
    <Card sx={{ p: 2 }} data-testid={`kos-old-excess-${number}`}>
      <Box sx={{ display: 'flex', gap: 2 }}>
        <Typography sx={{ flex: 1, fontWeight: 700 }}>{tenantName}</Typography>
        <Typography sx={{ fontWeight: 700 }}>{excess}</Typography>
      </Box>
      <Typography variant="body2" color="textSecondary">
        {number} · {methodLabel(method)} · {shortDateTimeText(at)}
      </Typography>
      <Stack spacing={1} sx={{ mt: 1.5 }}>
        <Button
          variant="outlined"
          disabled={busy}
          onClick={() => counted.run()}
          data-testid={`kos-old-excess-setor-${number}`}
        >
          {COUNTED}
        </Button>
        <Button
          variant="contained"
          disabled={busy}
          onClick={() => intoCash.run()}
          data-testid={`kos-old-excess-cash-${number}`}
        >
          Masukkan ke kas
        </Button>
      </Stack>
    </Card>
  )
}
