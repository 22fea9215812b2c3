/*
 * Edits the WhatsApp message texts, one box per text. The core supplies the list of texts and the
 * stored values, and the list decides which boxes appear, so a text added there needs no change
 * here. All boxes belong to one form and are saved together.
 */
import { TextField, Typography } from '@mui/material'
import { Fragment } from 'react'
import { useFreshCore } from '../../../ui/core'
import type { CoreClient } from '../../../ui/core-connection'
import { useForm } from '../../../ui/form'
import { Loaded } from '../../../ui/Loaded'
import { Page, useGoBack } from '../../../ui/Page'
import { PageForm } from '../../../ui/PageForm'
import { PaddedSectionTitle } from '../../../ui/rows'

export function Component() {
  const texts = useFreshCore((core) => core.settings.waTexts)
  return (
    <Page title="Teks WA">
      <Loaded from={texts}>{(start) => <WaTextsForm {...start} />}</Loaded>
    </Page>
  )
}

/**
 * Derived from what the core's waTexts returns, so the props follow that result when it changes.
 */
type Start = Awaited<ReturnType<CoreClient['settings']['waTexts']>>

/**
 * The key of each entry in texts is also the field name in values, which is how a label finds its
 * box.
 */
function WaTextsForm({ texts, values: stored, canManage }: Start) {
  const goBack = useGoBack()
  const form = useForm(stored, {
    draft: 'wa-texts',
    save: (core, typed) => core.settings.saveWaTexts(typed),
    doneText: 'Teks WA disimpan',
    onSaved: goBack,
  })
  // The help text is a quoted string inside braces because JSX would otherwise read {nama} and the
  // rest as expressions.
  return (
    <PageForm
      form={form}
      submit="Simpan teks WA"
      locked={!canManage && 'Hanya pemilik / admin yang bisa mengubah.'}
      testId="wa-save"
    >
      <Typography variant="body2" color="textSecondary">
        {
          'Kata dalam kurung kurawal diisi otomatis: {nama} {kamar} {periode} {rincian} {total} {sisa} {jatuh_tempo} {denda} {rekening} {tautan} {nomor_meter}. Kosongkan untuk kembali ke teks bawaan.'
        }
      </Typography>
      {texts.map(({ key, label }) => (
        <Fragment key={key}>
          <PaddedSectionTitle>{label}</PaddedSectionTitle>
          <TextField
            multiline
            minRows={4}
            maxRows={16}
            slotProps={{ htmlInput: { 'aria-label': label, 'data-testid': `wa-${key}` } }}
            {...form.text(key)}
          />
        </Fragment>
      ))}
    </PageForm>
  )
}
