/*
 * Edits the rent rules that new contracts start from: due date, deadlines, deposit, booking money
 * and the default electricity and water rules of a room. Component loads the stored rules and
 * Rules turns them into one form, saved as a whole. The number fields are drawn from a list, one
 * of them depending on the chosen due rule. The two utilities are edited as whole objects by
 * UtilityRuleEditor and put back into the same form values.
 */
import { Stack, Typography } from '@mui/material'
import { asOptions, moduleCatalog } from '../../../catalog/module-catalog'
import { useFreshCore } from '../../../ui/core'
import { useForm } from '../../../ui/form'
import { DigitsField } from '../../../ui/inputs'
import { Loaded } from '../../../ui/Loaded'
import { OptionChips } from '../../../ui/OptionChips'
import { Page, useGoBack } from '../../../ui/Page'
import { PageForm } from '../../../ui/PageForm'
import { PaddedSectionTitle } from '../../../ui/rows'
import type { RentRulesForm } from '../../settings/rent-rules'
import { NewPricesNote } from '../../settings/screens/NewPricesNote'
import { UtilityRuleEditor } from '../../settings/screens/UtilityRuleEditor'

/**
 * Taken from the shared catalogue, unlike the booking rules below, whose codes are written out
 * here.
 */
const dueRules = asOptions(moduleCatalog.billing.dueRules)

/**
 * The value is what goes into the form and is saved, the label is only shown. Without as const the
 * values have the type string, so a mistyped code in this list would not stand out to the compiler
 * by itself.
 */
const bookingRules = [
  { value: 'POTONG_SEWA', label: 'Memotong sewa pertama' },
  { value: 'JADI_DEPOSIT', label: 'Menjadi deposit' },
]

/**
 * The order here is the order on screen. Each name doubles as the form field and as the end of the
 * test id, so graceDays gives rent-graceDays.
 */
const numberFields = [
  { name: 'fixedDay', label: 'Tanggal jatuh tempo serentak' },
  { name: 'draftDaysBefore', label: 'Draf tagihan dibuat (hari sebelum jatuh tempo)' },
  { name: 'graceDays', label: 'Masa tenggang (hari)' },
  { name: 'depositMonths', label: 'Saran deposit (× sewa bulanan)' },
  { name: 'bookingDays', label: 'Tanda jadi menahan kamar (hari)' },
  { name: 'noticeDays', label: 'Pemberitahuan berhenti (hari)' },
] as const

export function Component() {
  const rules = useFreshCore((core) => core.settings.rentRules)
  return (
    <Page title="Aturan sewa">
      <Loaded from={rules}>{(start) => <Rules {...start} />}</Loaded>
    </Page>
  )
}

/**
 * The loaded result is spread into the props, so its type serves as the props type. hasBuildings
 * only changes the wording of the note on new contracts.
 */
function Rules({ values: stored, canManage, hasBuildings }: RentRulesForm) {
  const goBack = useGoBack()
  const form = useForm(stored, {
    draft: 'rent-rules',
    save: (core, typed) => core.settings.saveRentRules(typed),
    doneText: 'Aturan sewa disimpan',
    onSaved: goBack,
  })
  const { values, set } = form
  // fixedDay is filtered out unless the due rule is 'FIXED_DAY', while the other five number
  // fields stay. Its value remains in the form when hidden, as choosing another rule sets only
  // dueRule. The utility editors can report no value; the check before set then skips the update,
  // so the last complete rule is kept instead of being replaced with undefined.
  return (
    <PageForm
      form={form}
      submit="Simpan aturan sewa"
      locked={!canManage && 'Hanya pemilik / admin yang bisa mengubah.'}
      testId="rent-save"
    >
      <PaddedSectionTitle>Jatuh tempo</PaddedSectionTitle>
      <OptionChips
        options={dueRules}
        value={values.dueRule}
        onChange={(dueRule) => set({ dueRule })}
        testId="rent-due"
      />
      <Typography variant="body2" color="textSecondary" sx={{ pt: 1 }}>
        Berlaku untuk kontrak baru{hasBuildings && ' di semua gedung'}. Yang sudah tinggal tetap
        memakai tanggal lamanya, dan masa tenggang lamanya sampai kontraknya diperpanjang.
      </Typography>
      <Stack spacing={2} sx={{ pt: 2 }}>
        {numberFields
          .filter(({ name }) => name !== 'fixedDay' || values.dueRule === 'FIXED_DAY')
          .map(({ name, label }) => (
            <DigitsField
              key={name}
              label={label}
              maxLength={3}
              testId={`rent-${name}`}
              {...form.text(name)}
            />
          ))}
      </Stack>

      <PaddedSectionTitle>Tanda jadi saat masuk</PaddedSectionTitle>
      <OptionChips
        options={bookingRules}
        value={values.bookingRule}
        onChange={(bookingRule) => set({ bookingRule })}
        testId="rent-booking"
      />

      <PaddedSectionTitle>Listrik bawaan kamar</PaddedSectionTitle>
      <UtilityRuleEditor
        utility="electricity"
        value={values.electricity}
        onChange={(electricity) => electricity && set({ electricity })}
        checked={form.checked('electricity', undefined)}
      />

      <PaddedSectionTitle>Air bawaan kamar</PaddedSectionTitle>
      <UtilityRuleEditor
        utility="water"
        value={values.water}
        onChange={(water) => water && set({ water })}
        checked={form.checked('water', undefined)}
      />
      <NewPricesNote />
    </PageForm>
  )
}
