/*
 * Edits or adds a monthly fee in one form. The stored values pass through the form unchanged
 * except the quota, which is text while it is typed and a number or null when stored. The way of
 * counting decides which fields are visible: item name, slots and plate number belong to `ITEM`.
 */
import { Stack, TextField, Typography } from '@mui/material'
import { SwitchRow } from '../../../ui/choice-rows'
import { FormDialog } from '../../../ui/FormDialog'
import { required, useForm } from '../../../ui/form'
import { DigitsField, MoneyField } from '../../../ui/inputs'
import { OptionChips } from '../../../ui/OptionChips'
import type { FeeRow } from '../../fees/fee-list'

/**
 * The values are the stored codes. `ITEM` is also tested below to show its extra fields.
 */
const countedBy = [
  { value: 'UNIT', label: 'Per kamar' },
  { value: 'PERSON', label: 'Per orang' },
  { value: 'ITEM', label: 'Per barang' },
]

/**
 * A new fee starts with the amount 0, which the list of fees describes as not yet selectable.
 * `satisfies` checks the shape against the stored values while keeping the narrower types.
 */
const newFee = {
  label: '',
  amount: 0,
  per: 'UNIT',
  unitLabel: '',
  quota: null,
  needsPlate: false,
  prorate: 'NEXT_PERIOD',
  active: true,
} satisfies FeeRow['values']

interface FeeDialogProps {
  locationId: string
  /** Nothing adds a new one. */
  fee: FeeRow | undefined
  onClose: () => void
}

export function FeeDialog({ locationId, fee, onClose }: FeeDialogProps) {
  // The quota is split off because its field needs a string; the rest goes into the form as it is.
  const { quota, ...stored } = fee?.values ?? newFee
  const form = useForm(
    { ...stored, quota: quota === null ? '' : String(quota) },
    {
      // Turns the quota back: an empty field becomes null and "5" becomes 5. A typed "0" becomes
      // the number 0, which is not the same as no quota. A missing id is sent as null, which
      // stands for a new fee.
      save: (core, typed) =>
        core.fees.save(locationId, fee?.id ?? null, {
          ...typed,
          quota: typed.quota === '' ? null : Number(typed.quota),
        }),
      onSaved: onClose,
    },
  )
  const { values, set } = form
  // The title and the closing note read the stored fee and not the typed values, so they stay put
  // while somebody types. The note on running contracts is left out for a new fee and for one
  // whose stored amount is 0. Choosing another way of counting hides the `ITEM` fields but doesn't
  // clear what they hold. The prorating switch translates between a boolean and the two codes
  // `PRORATA` and `NEXT_PERIOD`.
  return (
    <FormDialog
      form={form}
      title={fee?.values.label ?? 'Biaya baru'}
      submit="Simpan"
      testId="fee-save"
      onClose={onClose}
    >
      <TextField
        label="Nama biaya"
        autoCapitalize="sentences"
        autoComplete="off"
        slotProps={{ htmlInput: { 'data-testid': 'fee-label', maxLength: 60 } }}
        {...form.text('label', { check: required })}
      />
      <MoneyField label="Nominal per bulan" testId="fee-amount" {...form.money('amount')} />
      <OptionChips
        options={countedBy}
        value={values.per}
        onChange={(per) => set({ per })}
        testId="fee-per"
      />
      {values.per === 'ITEM' && (
        <>
          <TextField
            label="Nama barang (motor, mobil, hewan)"
            autoCapitalize="none"
            autoComplete="off"
            slotProps={{ htmlInput: { 'data-testid': 'fee-item', maxLength: 20 } }}
            {...form.text('unitLabel')}
          />
          <DigitsField
            label="Jumlah slot (boleh kosong)"
            maxLength={5}
            testId="fee-quota"
            {...form.text('quota')}
          />
        </>
      )}
      <Stack>
        {values.per === 'ITEM' && (
          <SwitchRow
            label="Isi plat nomor"
            checked={values.needsPlate}
            onChange={(needsPlate) => set({ needsPlate })}
            testId="fee-plate"
          />
        )}
        <SwitchRow
          label="Tambah di tengah bulan dihitung per hari"
          checked={values.prorate === 'PRORATA'}
          onChange={(daily) => set({ prorate: daily ? 'PRORATA' : 'NEXT_PERIOD' })}
          testId="fee-prorate"
        />
        <SwitchRow
          label="Dipakai"
          checked={values.active}
          onChange={(active) => set({ active })}
          testId="fee-active"
        />
      </Stack>
      {fee && fee.values.amount > 0 && (
        <Typography variant="body2" color="textSecondary">
          Nominal baru berlaku untuk kontrak baru dan perpanjangan. Kontrak yang sudah berjalan
          tetap ditagih seperti semula
          {fee.values.needsPlate && ' sampai kendaraannya berubah'}, juga bila biaya ini tidak
          dipakai lagi.
        </Typography>
      )}
    </FormDialog>
  )
}
