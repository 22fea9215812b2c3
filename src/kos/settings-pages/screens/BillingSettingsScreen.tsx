/*
 * Lets the owner or an admin set how bills are handled: late fees, reminders, payment details,
 * meter photos, transfers and the way cash is recorded. The stored rules are loaded first and
 * become the starting values of one form, which is saved as a whole. Those stored values also stay
 * at hand for comparison, since several parts of the page appear only when something differs from
 * them. Payment details and the cash mode are open to the owner alone.
 */
import { Card, InputAdornment, List, Stack, TextField, Typography } from '@mui/material'
import { ShiftsInTheWay } from '../../../pos/handover/screens/ShiftsInTheWay'
import { SwitchRow } from '../../../ui/choice-rows'
import { useFreshCore } from '../../../ui/core'
import type { CoreClient } from '../../../ui/core-connection'
import { FacilityChips } from '../../../ui/FacilityChips'
import { required, useForm } from '../../../ui/form'
import { MoneyField } from '../../../ui/inputs'
import { ListRow } from '../../../ui/ListRow'
import { Loaded } from '../../../ui/Loaded'
import { OptionChips } from '../../../ui/OptionChips'
import { Page, useGoBack } from '../../../ui/Page'
import { PageForm } from '../../../ui/PageForm'
import { PinField } from '../../../ui/PinField'
import { PaddedSectionTitle } from '../../../ui/rows'
import { CashModePicker } from '../../settings/screens/CashModePicker'

/**
 * Days from the due date, negative ones before it: -7 reads H-7, 3 reads H+3. The plus is added by
 * hand because a number prints only its minus. Values are text, as the chips compare strings, and
 * are turned back into numbers when chosen.
 */
const reminderSteps = [-7, -3, -1, 0, 1, 3, 7, 14].map((step) => ({
  value: String(step),
  label: step === 0 ? 'Hari jatuh tempo' : `H${step > 0 ? '+' : ''}${step}`,
}))

/**
 * The names must match keys of the form's values, because they are used to read, compare and bind
 * the fields. Whatever else an entry has, such as inputMode, is passed on to the input element.
 */
const payFields = [
  { name: 'bank', label: 'Bank (mis. BCA)' },
  { name: 'account', label: 'Nomor rekening', inputMode: 'numeric' },
  { name: 'holder', label: 'Atas nama' },
  { name: 'qris', label: 'Catatan QRIS (boleh kosong)' },
] as const

export function Component() {
  // The form is mounted only once the rules are there, so it can take them as its starting values.
  const rules = useFreshCore((core) => core.settings.billingRules)
  return (
    <Page title="Pengaturan tagihan">
      <Loaded from={rules}>{(start) => <BillingRulesForm {...start} />}</Loaded>
    </Page>
  )
}

/**
 * Taken from the core's own call, so the props follow whatever that call returns.
 */
type Start = Awaited<ReturnType<CoreClient['settings']['billingRules']>>

/**
 * The stored values are set apart from the rest, which holds rights, choices and texts that the
 * form shows but doesn't save.
 */
function BillingRulesForm({ values: stored, ...start }: Start) {
  const goBack = useGoBack()
  // The PIN is added to the form's values with an empty start, as it isn't part of the stored
  // rules.
  const form = useForm(
    { ...stored, pin: '' },
    {
      draft: 'billing-rules',
      // The PIN is split off again and sent as a separate argument, so it doesn't end up among the
      // rules. The message afterwards mentions new contracts only if a late fee was switched on or
      // changed to another kind, not when just its amount changed.
      save: (core, { pin, ...typed }) => core.settings.saveBillingRules(typed, pin),
      doneText: (_, { lateMode }) =>
        lateMode !== 'OFF' && lateMode !== stored.lateMode
          ? 'Disimpan. Denda berlaku untuk kontrak baru'
          : 'Pengaturan tagihan disimpan',
      onSaved: goBack,
    },
  )
  const { values, set } = form
  const { lateMode } = values
  // Each kind of late fee names its own amount field. A kind without such a label has no amount to
  // fill in, and the field with its check is left out.
  const amountLabel = start.lateModes.find(({ value }) => value === lateMode)?.amountLabel
  // Compared after trimming, so a stray space behind the bank's name doesn't ask for the PIN. Any
  // of the four fields counts, the QRIS note included, and restoring the old text makes the PIN
  // field go away again.
  const isNewAccount = payFields.some(({ name }) => values[name].trim() !== stored[name])
  // A daily fee starts from the suggested values, but only while the amount is still 0, so that
  // switching back and forth doesn't overwrite what was typed.
  const chooseLateMode = (mode: string) =>
    set({
      lateMode: mode,
      ...(mode === 'PER_DAY' && values.lateAmountIdr === 0 && start.suggestedLate),
    })
  // Some fields tidy their input on the way into the form. The percentage takes a point or a comma
  // and keeps digits and commas, so 2.5 becomes 2,5. Reminder days come back in the order of
  // tapping and are sorted as numbers, because sorting them as text would put 14 before 3. The
  // notice about shifts shows only to the owner and only when a stored SHIFT is being changed to
  // NO_SHIFT.
  return (
    <PageForm
      form={form}
      submit="Simpan pengaturan tagihan"
      locked={!start.canManage && 'Hanya pemilik / admin yang bisa mengubah.'}
      testId="billing-save"
    >
      <Card>
        <List disablePadding>
          <ListRow
            title="Jatuh tempo & masa tenggang"
            details={start.dueText}
            to="/pengaturan/sewa"
            testId="billing-due"
          />
        </List>
      </Card>

      <PaddedSectionTitle>Denda telat</PaddedSectionTitle>
      <OptionChips
        options={start.lateModes}
        value={lateMode}
        onChange={chooseLateMode}
        testId="late-mode"
      />
      <Stack spacing={2} sx={{ pt: 2 }}>
        {amountLabel && (
          <MoneyField
            label={amountLabel}
            testId="late-amount"
            {...form.money('lateAmountIdr', { check: (amount) => !amount && 'Isi nominal denda' })}
          />
        )}
        {lateMode === 'PERCENT' && (
          <TextField
            label="Persen dari tagihan"
            slotProps={{
              input: { endAdornment: <InputAdornment position="end">%</InputAdornment> },
              htmlInput: { inputMode: 'decimal', maxLength: 6, 'data-testid': 'late-pct' },
            }}
            {...form.text('latePercent')}
            onChange={({ target }) =>
              set({ latePercent: target.value.replace('.', ',').replace(/[^\d,]/g, '') })
            }
          />
        )}
        {lateMode !== 'OFF' && (
          <MoneyField
            label="Paling banyak (0 = tanpa batas)"
            testId="late-cap"
            {...form.money('lateCapIdr')}
          />
        )}
        <Typography variant="body2" color="textSecondary">
          Denda dihitung sesudah masa tenggang dan berhenti saat tagihan pokok lunas. Aturan ini
          berlaku untuk kontrak baru dan perpanjangan. Kontrak yang sudah berjalan tetap memakai
          aturan lamanya.
        </Typography>
      </Stack>

      <PaddedSectionTitle>Pengingat WA</PaddedSectionTitle>
      <FacilityChips
        options={reminderSteps}
        chosen={values.reminderSteps.map(String)}
        onChange={(chosen) => set({ reminderSteps: chosen.map(Number).sort((a, b) => a - b) })}
        testId="step"
      />

      <PaddedSectionTitle>Info bayar untuk WA</PaddedSectionTitle>
      <Stack spacing={2}>
        {payFields.map(({ name, label, ...keyboard }) => (
          <TextField
            key={name}
            label={label}
            autoComplete="off"
            disabled={!start.isOwner}
            slotProps={{ htmlInput: { ...keyboard, 'data-testid': `pay-${name}` } }}
            {...form.text(name)}
          />
        ))}
        {!start.isOwner && (
          <Typography variant="body2" color="textSecondary">
            Hanya Pemilik yang bisa mengganti rekening.
          </Typography>
        )}
        {isNewAccount && (
          <PinField
            label="PIN Pemilik untuk mengganti rekening"
            testId="pay-pin"
            {...form.secret('pin', { check: required })}
          />
        )}
      </Stack>

      <PaddedSectionTitle>Meteran & penjaga</PaddedSectionTitle>
      <SwitchRow
        label="Foto meteran wajib"
        hint="Foto tetap di HP 13 bulan, tidak naik ke cloud."
        checked={values.meterPhotoRequired}
        onChange={(meterPhotoRequired) => set({ meterPhotoRequired })}
        testId="meter-photo-required"
      />
      <SwitchRow
        label="Penjaga boleh terima transfer"
        hint="Bila mati, penjaga hanya menerima tunai."
        checked={values.guardTransfer}
        onChange={(guardTransfer) => set({ guardTransfer })}
        testId="guard-transfer"
      />

      <PaddedSectionTitle>Cara mencatat uang</PaddedSectionTitle>
      <CashModePicker
        value={values.cashMode}
        onChange={(cashMode) => set({ cashMode })}
        enabled={start.canManage && start.isOwner}
      />
      {start.isOwner && stored.cashMode === 'SHIFT' && values.cashMode === 'NO_SHIFT' && (
        <ShiftsInTheWay />
      )}

      <Card sx={{ mt: 3 }}>
        <List disablePadding>
          <ListRow
            title="Teks WA"
            details="Tagihan, pengingat, kuitansi, token"
            to="/pengaturan/teks-wa"
            testId="settings-wa-texts"
          />
        </List>
      </Card>
    </PageForm>
  )
}
