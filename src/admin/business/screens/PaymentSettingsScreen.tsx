/*
 * Shows how this phone takes money and lets permitted users change it. One loaded view is spread
 * into four sections: methods, QRIS picture, transfer accounts and the discount limit. Each
 * section calls its own core action, so there is no save for the page as a whole; only the
 * discount limit has a submit button. The view's mayChange flag closes the controls for everybody
 * else, who can still read the settings.
 */
import Add from '@mui/icons-material/Add'
import DeleteOutlined from '@mui/icons-material/DeleteOutlined'
import {
  Box,
  Button,
  IconButton,
  InputAdornment,
  Stack,
  TextField,
  Typography,
} from '@mui/material'
import { useState } from 'react'
import { SwitchRow } from '../../../ui/choice-rows'
import { useAction, useFreshCore } from '../../../ui/core'
import { useForm } from '../../../ui/form'
import { Loaded } from '../../../ui/Loaded'
import { Page } from '../../../ui/Page'
import { PaddedSectionTitle } from '../../../ui/rows'
import type { OfferedMethod, PaymentSettingsView } from '../payment-settings'
import { accountText } from './PayTo'
import { QrisPicture } from './QrisPicture'
import { TransferAccountDialog } from './TransferAccountDialog'

/**
 * Switches are drawn in this order, which differs from the order in which methods are stored. CASH
 * is missing because it has a fixed row of its own, and OTHER has no switch here. A stored OTHER
 * survives all the same, since offerMethod starts from the current list: CASH and OTHER plus CARD
 * gives CASH, CARD, OTHER.
 */
const methods: { code: OfferedMethod; label: string; hint?: string }[] = [
  { code: 'TRANSFER', label: 'Transfer bank' },
  {
    code: 'QRIS_STATIC',
    label: 'QRIS (statis)',
    hint: 'Pembeli memindai gambar QRIS toko, kasir mengecek dana masuk',
  },
  { code: 'EWALLET', label: 'E-wallet', hint: 'OVO, GoPay, DANA, ShopeePay… dicatat manual' },
  { code: 'CARD', label: 'Kartu debit / kredit', hint: 'Lewat mesin EDC bank, dicatat manual' },
]

/**
 * The name is fixed by the router's lazy import. The sections are drawn only from a loaded view,
 * so they needn't handle missing settings.
 */
export function Component() {
  const settings = useFreshCore((core) => core.business.payments)
  return (
    <Page title="Pembayaran" width={720}>
      <Loaded from={settings}>
        {(view) => (
          <>
            {!view.mayChange && (
              <Typography color="textSecondary">
                Hanya pemilik / admin yang bisa mengubah.
              </Typography>
            )}
            <Methods {...view} />
            <QrisPicture {...view} />
            <TransferAccounts {...view} />
            <DiscountLimit {...view} />
          </>
        )}
      </Loaded>
    </Page>
  )
}

/**
 * Without mayChange the switches get no handler but still show their state. The cash row never has
 * one, because cash can't be turned off.
 */
function Methods({ enabledMethods, requireVerification, mayChange }: PaymentSettingsView) {
  // Takes the code and the wanted state, not a toggle, so sending the same choice twice ends in
  // the same list.
  const offer = useAction((core) => core.business.offerMethod)
  const verify = useAction((core) => core.business.setVerification)
  return (
    <>
      <PaddedSectionTitle>Metode bayar di HP ini</PaddedSectionTitle>
      <Stack>
        <SwitchRow label="Tunai" hint="Selalu aktif" checked />
        {methods.map(({ code, ...texts }) => (
          <SwitchRow
            key={code}
            {...texts}
            checked={enabledMethods.includes(code)}
            onChange={mayChange ? (offered) => offer.run(code, offered) : undefined}
            testId={`payment-method-${code}`}
          />
        ))}
        <SwitchRow
          label="Non-tunai dicek nanti (bawaan)"
          hint='Bila kasir tidak memilih "Sudah diterima", pembayaran masuk daftar Verifikasi pembayaran.'
          checked={requireVerification}
          onChange={mayChange ? verify.run : undefined}
          testId="payment-verification"
        />
      </Stack>
    </>
  )
}

/**
 * Accounts have no id. They are keyed by position and removed by their contents, which works for
 * doubles too: whichever of two equal rows is tapped, the first goes and the list looks the same.
 */
function TransferAccounts({ transferAccounts, mayChange }: PaymentSettingsView) {
  // Its busy state disables every delete button, not just the tapped one. A second tap during a
  // removal could otherwise take away an identical account as well.
  const remove = useAction((core) => core.business.removeTransferAccount)
  // The dialog is mounted only while this is true, so it has no open flag of its own.
  const [adding, setAdding] = useState(false)
  return (
    <>
      <PaddedSectionTitle>Rekening transfer</PaddedSectionTitle>
      {transferAccounts.length === 0 && (
        <Typography color="textSecondary">
          Belum ada rekening. Ditampilkan ke kasir saat pembeli bayar transfer.
        </Typography>
      )}
      {transferAccounts.map((account, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: an account may be there twice
        <Box key={index} sx={{ display: 'flex', alignItems: 'center', gap: 1 }}>
          <Typography sx={{ flex: 1, minWidth: 0, overflowWrap: 'anywhere' }}>
            {accountText(account)}
          </Typography>
          <IconButton
            title="Hapus rekening"
            edge="end"
            onClick={() => remove.run(account)}
            disabled={!mayChange || remove.busy}
          >
            <DeleteOutlined />
          </IconButton>
        </Box>
      ))}
      <Button
        variant="outlined"
        startIcon={<Add />}
        onClick={() => setAdding(true)}
        disabled={!mayChange}
        sx={{ mt: 1.5 }}
        data-testid="account-add"
      >
        Tambah rekening
      </Button>
      <Typography variant="body2" color="textSecondary" sx={{ mt: 1.5 }}>
        Rekening di tagihan WhatsApp diisi di Pengaturan tagihan.
      </Typography>
      {adding && <TransferAccountDialog onClose={() => setAdding(false)} />}
    </>
  )
}

/**
 * The limit belongs to the business profile, not to this phone's payment settings, so a change
 * here counts for the whole store and goes through a different core call than the sections above.
 */
function DiscountLimit({ discountPercent, mayChange }: PaymentSettingsView) {
  // The percentage stays text, as typed, and is handed over unparsed. Without mayChange the field
  // is disabled and the submit button is absent.
  const form = useForm(
    { percent: discountPercent },
    {
      save: (core, { percent }) => core.business.saveDiscountLimit(percent),
      doneText: 'Batas diskon kasir disimpan',
    },
  )
  return (
    <>
      <PaddedSectionTitle>Batas diskon kasir (seluruh toko)</PaddedSectionTitle>
      <Box
        component="form"
        {...form.props}
        sx={{ display: 'flex', alignItems: 'flex-start', gap: 1.5, pt: 1 }}
      >
        <TextField
          label="Batas diskon tanpa persetujuan"
          disabled={!mayChange}
          slotProps={{
            input: { endAdornment: <InputAdornment position="end">%</InputAdornment> },
            htmlInput: { inputMode: 'decimal', 'data-testid': 'discount-limit' },
          }}
          {...form.text('percent', {
            help: 'Diskon manual di atas batas ini perlu PIN supervisor.',
          })}
        />
        {mayChange && (
          <Button
            type="submit"
            variant="contained"
            disabled={form.busy}
            data-testid="discount-limit-save"
            sx={{ flexShrink: 0 }}
          >
            Simpan
          </Button>
        )}
      </Box>
    </>
  )
}
