/*
 * Gathers a new announcement and sends it. Component waits for the choices, and Form keeps
 * everything typed in one useForm value that the chips, the text fields and Recipients all read
 * and change. Picking a template overwrites the fields it carries, the title among them, and
 * leaves the level as it was. After sending, showSent leads on with the id that came back.
 */
import CrisisAlert from '@mui/icons-material/CrisisAlert'
import SendOutlined from '@mui/icons-material/SendOutlined'
import { Stack, TextField, Typography } from '@mui/material'
import { useState } from 'react'
import { useSearchParams } from 'react-router'
import { ChoiceChip } from '../../../ui/ChoiceChip'
import { useFreshCore } from '../../../ui/core'
import { useForm } from '../../../ui/form'
import { Loaded } from '../../../ui/Loaded'
import { OptionChips } from '../../../ui/OptionChips'
import { Page } from '../../../ui/Page'
import { PageForm } from '../../../ui/PageForm'
import { PaddedSectionTitle } from '../../../ui/rows'
import type { AnnouncementForm, AnnouncementInput } from '../announcement-form'
import { Recipients } from './Recipients'
import { useShowSent } from './sent-announcement'

/**
 * Values are in hours: 3 days are 72 and 7 days are 168.
 */
const durations = [
  { value: 6, label: '6 jam' },
  { value: 24, label: '1 hari' },
  { value: 72, label: '3 hari' },
  { value: 168, label: '7 hari' },
]

export function Component() {
  // The emergency sheet links here with tingkat=DARURAT; without it the form starts as INFO.
  const level = useSearchParams()[0].get('tingkat') ?? 'INFO'
  const form = useFreshCore((core) => core.announcements.form)
  return (
    <Page title="Tulis pengumuman" width={720}>
      <Loaded from={form}>{(choices) => <Form level={level} choices={choices} />}</Loaded>
    </Page>
  )
}

function Form({ level, choices }: { level: string; choices: AnnouncementForm }) {
  // Made once for each opened form, so a second attempt to send carries the same id as the first.
  const [id] = useState(() => crypto.randomUUID())
  const showSent = useShowSent()
  // The first building is set from the start although the target is everybody. Recipients shows no
  // choice of building when there is only one, so the value has to be there already. Without
  // buildings it is null.
  const start: AnnouncementInput = {
    level,
    template: null,
    targetKind: 'ALL',
    locationId: choices.buildings[0]?.value ?? null,
    floors: [],
    unitIds: [],
    title: '',
    body: '',
    hours: null,
  }
  // The draft is named by the level in the address, not by the one picked later: a form opened
  // with DARURAT keeps its draft apart from one opened as INFO.
  const form = useForm(start, {
    draft: `announcement/${level}`,
    save: (core, typed) => core.announcements.send(typed, id),
    onSaved: (sentId) => showSent(sentId, { replace: true }),
  })
  const { values, set } = form
  // Follows the level chosen in the form, so the button changes its words and icon as soon as
  // another level is picked.
  const isEmergency = values.level === 'DARURAT'
  // Shown as long as hours is null. With a level of 24 usual hours the chip for 1 day is lit and
  // moves when the level changes; once a duration is picked, it stays through such changes.
  const usualHours = choices.levels.find(({ value }) => value === values.level)?.hours
  // The limits of 80 and 600 characters are the numbers that postAnnouncement gives to
  // cleanPublicText, so they should change together.
  return (
    <PageForm
      form={form}
      submit={isEmergency ? 'Kirim DARURAT' : 'Kirim pengumuman'}
      icon={isEmergency ? CrisisAlert : SendOutlined}
      locked={!choices.canPost && 'Peran Anda tidak bisa mengirim pengumuman.'}
      testId="ann-send"
    >
      <PaddedSectionTitle>Tingkat</PaddedSectionTitle>
      <OptionChips
        options={choices.levels}
        value={values.level}
        onChange={(chosen) => set({ level: chosen })}
        testId="ann-level"
      />

      <PaddedSectionTitle>Templat</PaddedSectionTitle>
      <Stack direction="row" useFlexGap spacing={1} sx={{ flexWrap: 'wrap' }}>
        {choices.templates.map(({ code, ...filled }) => (
          <ChoiceChip
            key={code}
            label={filled.title}
            chosen={code === values.template}
            onClick={() => set({ template: code, ...filled })}
            testId={`ann-tpl-${code}`}
          />
        ))}
      </Stack>

      <Recipients choices={choices} values={values} set={set} />

      <Stack spacing={2} sx={{ pt: 3 }}>
        <TextField
          label="Judul"
          autoComplete="off"
          slotProps={{ htmlInput: { 'data-testid': 'ann-title', maxLength: 80 } }}
          {...form.text('title', { check: (title) => !title.trim() && 'Judul wajib diisi' })}
        />
        <TextField
          label="Isi"
          multiline
          minRows={3}
          slotProps={{ htmlInput: { 'data-testid': 'ann-body', maxLength: 600 } }}
          {...form.text('body')}
        />
      </Stack>

      <PaddedSectionTitle>Berlaku</PaddedSectionTitle>
      <OptionChips
        options={durations}
        value={values.hours ?? usualHours}
        onChange={(hours) => set({ hours })}
        testId="ann-ends"
      />
      <Typography variant="body2" color="textSecondary" sx={{ pt: 2 }} data-testid="ann-disclaimer">
        {choices.disclaimer}
      </Typography>
    </PageForm>
  )
}
