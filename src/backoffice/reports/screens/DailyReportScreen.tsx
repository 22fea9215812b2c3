/*
 * Lets the owner switch the daily report by e-mail on or off and set its address; others see the
 * form locked. The page first loads the stored values from the core, then hands them to the form
 * as its starting point. Saving sends what was typed back to the core, and the page is left once
 * that has succeeded.
 */
import { Alert, TextField, Typography } from '@mui/material'
import { SwitchRow } from '../../../ui/choice-rows'
import { useFreshCore } from '../../../ui/core'
import type { CoreClient } from '../../../ui/core-connection'
import { useForm } from '../../../ui/form'
import { Loaded } from '../../../ui/Loaded'
import { Page, useGoBack } from '../../../ui/Page'
import { PageForm } from '../../../ui/PageForm'
import { emailProblem } from '../../../values/account-rules'

/**
 * React Router takes the page of a lazy route from the export with this name, so it can't be
 * renamed.
 */
export function Component() {
  const form = useFreshCore((core) => core.dailyReport.form)
  return (
    <Page title="Laporan Harian">
      <Loaded from={form}>{(start) => <DailyReportForm {...start} />}</Loaded>
    </Page>
  )
}

/**
 * Derived from the core's own answer, so a change there shows up here as a type error.
 */
type Start = Awaited<ReturnType<CoreClient['dailyReport']['form']>>

function DailyReportForm({ values: stored, canChange, problem, sentText }: Start) {
  const goBack = useGoBack()
  const form = useForm(stored, {
    draft: 'daily-report',
    save: (core, typed) => core.dailyReport.save(typed),
    doneText: 'Laporan harian disimpan',
    onSaved: goBack,
  })
  const { values, set } = form
  return (
    <PageForm
      form={form}
      submit="Simpan laporan harian"
      locked={!canChange && 'Hanya Pemilik yang bisa mengubah.'}
      testId="daily-report-save"
      spacing={2}
    >
      <SwitchRow
        label="Kirim laporan lewat e-mail"
        hint="Setiap pagi mulai pukul 06.00: penjualan, pembayaran, kas, dan pengeluaran kemarin dari semua gedung."
        checked={values.enabled}
        onChange={(enabled) => set({ enabled })}
        testId="daily-report-enabled"
      />
      <TextField
        label="Alamat e-mail"
        type="email"
        autoComplete="email"
        slotProps={{ htmlInput: { maxLength: 120, 'data-testid': 'daily-report-to' } }}
        {...form.text('to', {
          // A typed address is checked even while the switch is off. An empty or blank one is a
          // problem only while it is on, so the report can be switched off without an address.
          check: (to) => (to.trim() ? emailProblem(to) : values.enabled && 'Isi alamat e-mail'),
        })}
      />
      <Typography variant="body2" color="textSecondary">
        Laporan dikirim dari HP ini saat aplikasi dibuka dan ada internet. {sentText}
      </Typography>
      {problem && <Alert severity="warning">{problem}</Alert>}
    </PageForm>
  )
}
