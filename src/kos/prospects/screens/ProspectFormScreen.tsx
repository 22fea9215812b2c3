/*
 * Shows the page on which a prospect is added or changed. Component takes the id from the address
 * and loads the start values and choices for it; Form is mounted once they are there and keeps
 * what is typed from then on. Saving sends the typed values back with the same id, and success
 * leads to the previous page. Without the right to save, the form is locked with a text that says
 * why.
 */
import Check from '@mui/icons-material/Check'
import EventOutlined from '@mui/icons-material/EventOutlined'
import { Box, Stack, TextField } from '@mui/material'
import { useParams } from 'react-router'
import { useFreshCore } from '../../../ui/core'
import { required, useForm } from '../../../ui/form'
import { DateFieldTile } from '../../../ui/inputs'
import { Loaded } from '../../../ui/Loaded'
import { OptionChips } from '../../../ui/OptionChips'
import { Page, useGoBack } from '../../../ui/Page'
import { PageForm } from '../../../ui/PageForm'
import { PaddedSectionTitle } from '../../../ui/rows'
import { shortDateText } from '../../../values/days'
import type { ProspectForm } from '../save-prospect'

/**
 * React Router takes the export called Component from a module that a route loads lazily, so that
 * this name has to stay.
 */
export function Component() {
  // Missing on the address for somebody new, which has no :id part. The title, the loading, the
  // draft and the saving all depend on that.
  const { id } = useParams()
  const prospect = useFreshCore((core) => core.prospects.form, id)
  return (
    <Page title={id ? 'Ubah calon' : 'Calon penghuni baru'} width={720}>
      <Loaded from={prospect}>{(start) => <Form id={id} start={start} />}</Loaded>
    </Page>
  )
}

/**
 * A component of its own, because useForm needs its start values at the first render, and these
 * exist only inside Loaded.
 */
function Form({ id, start }: { id: string | undefined; start: ProspectForm }) {
  const goBack = useGoBack()
  // The draft key holds the id, so that text typed for one prospect does not turn up at another:
  // id p3 gives prospect/p3, and somebody new gives prospect/new.
  const form = useForm(start.values, {
    draft: `prospect/${id ?? 'new'}`,
    // The id from the address decides between the two: undefined makes a new prospect, anything
    // else changes that one.
    save: (core, typed) => core.prospects.save(typed, id),
    doneText: 'Calon disimpan',
    onSaved: goBack,
  })
  // Text fields are bound through form.text; the chips and the date use values and set directly.
  // For type and room, null means not known yet, but a chip needs a string. So null is shown as
  // the chip with the empty value, and picking that chip stores null again.
  const { values, set } = form
  return (
    <PageForm
      form={form}
      submit="Simpan calon"
      icon={Check}
      locked={!start.canSave && 'Peran Anda hanya bisa melihat data calon penghuni.'}
      testId="prospect-save"
    >
      <Stack spacing={2}>
        <TextField
          label="Nama"
          autoCapitalize="words"
          autoComplete="off"
          slotProps={{ htmlInput: { 'data-testid': 'prospect-name', maxLength: 120 } }}
          {...form.text('name', { check: required })}
        />
        <TextField
          label="No. HP (WA)"
          type="tel"
          autoComplete="off"
          slotProps={{ htmlInput: { 'data-testid': 'prospect-phone', maxLength: 30 } }}
          {...form.text('phone')}
        />
      </Stack>

      <PaddedSectionTitle>Tahu dari mana</PaddedSectionTitle>
      <OptionChips
        options={start.sources}
        value={values.source}
        onChange={(source) => set({ source })}
        testId="prospect-source"
      />

      {start.types.length > 0 && (
        <>
          <PaddedSectionTitle>Jenis kamar diminati</PaddedSectionTitle>
          <OptionChips
            options={[{ value: '', label: 'Belum tahu' }, ...start.types]}
            value={values.wantedTypeId ?? ''}
            onChange={(type) => set({ wantedTypeId: type || null })}
            testId="prospect-type"
          />
        </>
      )}

      {start.rooms.length > 0 && (
        <>
          <PaddedSectionTitle>Kamar diminati</PaddedSectionTitle>
          <OptionChips
            options={[{ value: '', label: 'Belum pilih' }, ...start.rooms]}
            value={values.wantedUnitId ?? ''}
            onChange={(room) => set({ wantedUnitId: room || null })}
            testId="prospect-room"
          />
        </>
      )}

      <Box sx={{ mx: -2, py: 2 }}>
        <DateFieldTile
          icon={EventOutlined}
          label="Rencana masuk"
          day={values.moveInPlan}
          placeholder={`${shortDateText(start.today)} (belum dipilih)`}
          onChange={(moveInPlan) => set({ moveInPlan })}
          testId="prospect-plan"
        />
      </Box>
      <TextField
        label="Catatan"
        multiline
        minRows={2}
        slotProps={{ htmlInput: { 'data-testid': 'prospect-notes' } }}
        {...form.text('note')}
      />
    </PageForm>
  )
}
