/*
 * Shows the form for reporting a problem and hands what was entered to submitReport. The outer
 * component reads from the route how the form was opened and loads what the core says about this
 * phone; the inner one holds the fields, the pictures and the outcome. A failed submission shows
 * its reason below the fields, a successful one opens the closing sheet over the form.
 */
import Send from '@mui/icons-material/Send'
import { Alert, Box, FormHelperText, TextField, Typography } from '@mui/material'
import { useState } from 'react'
import { useLocation } from 'react-router'
import { useFreshCore } from '../../../ui/core'
import { useForm } from '../../../ui/form'
import { Loaded } from '../../../ui/Loaded'
import { OptionChips } from '../../../ui/OptionChips'
import { Page, useGoBack } from '../../../ui/Page'
import { PageForm } from '../../../ui/PageForm'
import { PaddedSectionTitle } from '../../../ui/rows'
import { errorText } from '../../../values/app-error'
import type { JsonObject } from '../../../values/json'
import { groupDigits } from '../../../values/money'
import { MAX_TEXT, reportCategories, storyProblem, whatsAppMissing } from '../report-choices'
import { ReportDoneSheet } from './ReportDoneSheet'
import { ReportPictures, useReportPictures } from './report-pictures'
import type { ReportStart } from './support-paths'
import { TechnicalFacts } from './TechnicalFacts'

export function Component() {
  // The key changes with each navigation, so opening this page anew mounts a fresh ReportForm
  // instead of keeping the state of the one before.
  const { state, key } = useLocation()
  // Without route state, as when the address is opened directly, the form starts as if it came
  // from the help page.
  const start: ReportStart = state ?? { source: 'help' }
  // The source is passed as the last screen, from which the core makes the technical facts
  // together with the browser's language.
  const form = useFreshCore((core) => core.support.reportForm, start.source, navigator.language)
  return (
    <Page title="Lapor kendala">
      <Loaded from={form}>{(loaded) => <ReportForm key={key} start={start} {...loaded} />}</Loaded>
    </Page>
  )
}

interface ReportFormProps {
  /**
   * What the form starts with: its source, and a category and story if the opener gave them.
   */
  start: ReportStart
  /** Why nothing can be reported here. */
  locked: string | false
  /**
   * Adds the field for a WhatsApp number, which must then be filled in.
   */
  needsWhatsApp: boolean
  /**
   * Passed on to the closing sheet, where it decides about the button to the report.
   */
  canFollow: boolean
  /**
   * The user sees these facts in the form and can leave them out.
   */
  info: JsonObject
}

function ReportForm({ start, locked, needsWhatsApp, canFollow, info }: ReportFormProps) {
  const goBack = useGoBack()
  // Pictures are kept outside the form's values, so they are handed to hasMore and to submitReport
  // separately.
  const photos = useReportPictures()
  const [refusal, setRefusal] = useState<string>()
  // Set after a successful save. From then on the send button is disabled and the sheet is open,
  // so the same report isn't sent twice from here.
  const [sent, setSent] = useState<{ clientId: string; number: string | null }>()
  const empty = {
    category: start.category ?? '',
    story: start.story ?? '',
    whatsApp: '',
    withInfo: true,
  }
  // Drafts are told apart by their key: two errors with different stories have separate ones,
  // while reports from other sources share "support-report".
  const form = useForm(empty, {
    // What was typed about another error doesn't belong here.
    draft: start.source === 'error' ? `support-error/${start.story}` : 'support-report',
    hasMore: photos.pictures.length > 0,
    // withInfo is a choice of this form and isn't sent itself: it decides whether info goes along
    // or null.
    async save(core, { withInfo, ...report }) {
      // Clears the reason of an earlier attempt, which would otherwise stay in view during the new
      // one.
      setRefusal(undefined)
      try {
        return await core.support.submitReport(
          { ...report, info: withInfo ? info : null },
          photos.pictures,
        )
      } catch (error) {
        setRefusal(errorText(error))
        // Thrown on, so that the form learns of the failure too; swallowed here, it would end like
        // a save without a result.
        throw error
      }
    },
    onSaved: setSent,
  })
  const { values, set } = form
  // An empty category gives the message, a chosen one gives false and so no error.
  const category = form.checked('category', !values.category && 'Pilih jenis kendala dulu.')
  // The check trims and counts code points, while the field's maxLength and the counter below it
  // go by UTF-16 length with spaces. An emoji may therefore take 2 of the 2,000 in the counter but
  // 1 in the check.
  const story = form.text('story', { check: storyProblem })
  return (
    <>
      <PageForm
        form={form}
        submit="Kirim"
        busyText="Mengirim…"
        icon={Send}
        locked={locked}
        disabled={sent !== undefined}
        testId="support-send"
      >
        <Typography>Ceritakan apa yang terjadi. Tim Dravio akan membalas di sini.</Typography>
        <PaddedSectionTitle>Jenis kendala</PaddedSectionTitle>
        {/* Chips are no fields: this is where a missing choice leads to. */}
        <Box component="fieldset" name="category" tabIndex={-1} sx={{ p: 0, m: 0, border: 0 }}>
          <OptionChips
            options={reportCategories}
            value={values.category}
            onChange={(value) => set({ category: value })}
            testId="support-cat"
          />
          {category.error && <FormHelperText error>{category.helperText}</FormHelperText>}
        </Box>
        <TextField
          label="Apa yang terjadi?"
          placeholder="Contoh: saat cetak struk, aplikasi tertutup sendiri."
          multiline
          minRows={4}
          maxRows={8}
          slotProps={{
            htmlInput: {
              'data-testid': 'support-story',
              maxLength: MAX_TEXT,
              autoCapitalize: 'sentences',
            },
          }}
          {...story}
          helperText={story.helperText || `${groupDigits(values.story.length)}/2.000`}
          sx={{ mt: 3 }}
        />
        {needsWhatsApp && (
          <TextField
            label="Nomor WhatsApp Anda"
            type="tel"
            autoComplete="tel"
            slotProps={{ htmlInput: { 'data-testid': 'support-whatsapp', maxLength: 30 } }}
            {...form.text('whatsApp', {
              // Spaces alone count as missing; the form of the number isn't checked here.
              check: (number) => !number.trim() && whatsAppMissing,
              help: 'Tim Dravio menghubungi nomor ini bila perlu.',
            })}
            sx={{ mt: 2 }}
          />
        )}
        <PaddedSectionTitle>Tambah gambar (tidak wajib)</PaddedSectionTitle>
        <ReportPictures {...photos} />
        <Box sx={{ pt: 3 }}>
          <TechnicalFacts
            info={info}
            included={values.withInfo}
            onChange={(withInfo) => set({ withInfo })}
          />
        </Box>
        {refusal && (
          <Alert severity="error" sx={{ mt: 2 }} data-testid="support-error">
            {refusal}
          </Alert>
        )}
      </PageForm>
      {sent && <ReportDoneSheet report={sent} canFollow={canFollow} onClose={goBack} />}
    </>
  )
}
