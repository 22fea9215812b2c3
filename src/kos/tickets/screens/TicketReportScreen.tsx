/*
 * Takes the report of a new problem: where it is, of what kind, how urgent, with a note and
 * photos. Component reads an optional room from the address and loads the choices; Form starts
 * only when they are there, so its first values are set once. The answers live in the form and the
 * photos beside it, and both go to core.tickets.report on saving. After that the screen goes back
 * to where the person came from.
 */
import Check from '@mui/icons-material/Check'
import { Box, TextField } from '@mui/material'
import { useSearchParams } from 'react-router'
import { ChoiceChip } from '../../../ui/ChoiceChip'
import { useFreshCore } from '../../../ui/core'
import { useForm } from '../../../ui/form'
import { Loaded } from '../../../ui/Loaded'
import { OptionChips } from '../../../ui/OptionChips'
import { Page, useGoBack } from '../../../ui/Page'
import { PageForm } from '../../../ui/PageForm'
import { PaddedSectionTitle } from '../../../ui/rows'
import type { ReportForm } from '../report-form'
import type { TicketReport } from '../report-ticket'
import { PickedPhotos, usePickedPhotos } from './picked-photos'
import { RoomField } from './RoomField'
import { ticketCategoryIcon } from './ticket-icons'

export function Component() {
  // Without kamar in the address this is null, and the room has to be picked in the form.
  const unitId = useSearchParams()[0].get('kamar')
  const form = useFreshCore((core) => core.tickets.reportForm)
  return (
    <Page title="Lapor gangguan" width={720}>
      <Loaded from={form}>{(choices) => <Form unitId={unitId} choices={choices} />}</Loaded>
    </Page>
  )
}

function Form({ unitId, choices }: { unitId: string | null; choices: ReportForm }) {
  const goBack = useGoBack()
  const photos = usePickedPhotos()
  const { length: count } = photos.pictures
  // Everything but the room has a first choice, so a report for a known room can be saved without
  // another tap.
  const start: TicketReport = {
    unitId,
    area: 'KAMAR',
    category: 'LAMPU',
    urgency: 'BIASA',
    note: '',
  }
  // Each room has a draft of its own: kamar=u7 gives ticket/u7, and a report begun without a room
  // gives ticket/new. The name is taken from the address, so picking another room in the form does
  // not change it.
  const form = useForm(start, {
    draft: `ticket/${unitId ?? 'new'}`,
    hasMore: count > 0,
    // A room that was picked stays in the form when the area is changed, so that it is still there
    // on changing back. It must not be saved with another area, hence the null here.
    save: (core, report) =>
      core.tickets.report(
        { ...report, unitId: report.area === 'KAMAR' ? report.unitId : null },
        photos.pictures,
      ),
    doneText: 'Laporan disimpan',
    onSaved: goBack,
  })
  const { values, set } = form
  // The room field and its check exist only while the area is KAMAR; elsewhere a report needs no
  // room. The check passes false once a room is picked and the text of the problem before that. In
  // the grid of categories a column is at least 9.5rem wide, but min with 100% lets it shrink
  // where the screen is narrower than that.
  return (
    <PageForm form={form} submit="Simpan laporan" icon={Check} testId="ticket-save">
      <PaddedSectionTitle>Di mana</PaddedSectionTitle>
      <OptionChips
        options={choices.areas}
        value={values.area}
        onChange={(area) => set({ area })}
        testId="ticket-area"
      />
      {values.area === 'KAMAR' && (
        <Box sx={{ pt: 2 }}>
          <RoomField
            rooms={choices.rooms}
            roomId={values.unitId}
            onPick={(picked) => set({ unitId: picked })}
            {...form.checked('unitId', !values.unitId && 'Pilih kamar dulu')}
          />
        </Box>
      )}

      <PaddedSectionTitle>Masalahnya</PaddedSectionTitle>
      <Box sx={sideBySide}>
        {choices.categories.map(({ value, label }) => (
          <ChoiceChip
            key={value}
            label={label}
            icon={ticketCategoryIcon(value)}
            chosen={value === values.category}
            onClick={() => set({ category: value })}
            testId={`ticket-cat-${value}`}
          />
        ))}
      </Box>

      <PaddedSectionTitle>Tingkat</PaddedSectionTitle>
      <OptionChips
        options={choices.urgencies}
        value={values.urgency}
        onChange={(urgency) => set({ urgency })}
        testId="ticket-urgency"
      />

      <Box sx={{ display: 'grid', gap: 2, pt: 3 }}>
        <TextField
          label="Catatan (pilihan)"
          multiline
          minRows={2}
          slotProps={{ htmlInput: { 'data-testid': 'ticket-note', maxLength: 500 } }}
          {...form.text('note')}
        />
        <PickedPhotos
          photos={photos}
          title={count > 0 ? `${count} foto` : 'Tambah foto (pilihan)'}
          testId="ticket-photo"
        />
      </Box>
    </PageForm>
  )
}

// All of them in sight at once on a small phone.
const sideBySide = {
  display: 'grid',
  gap: 1,
  gridTemplateColumns: 'repeat(auto-fill, minmax(min(9.5rem, 100%), 1fr))',
  '.MuiChip-root': { justifyContent: 'start' },
  '.MuiChip-label': { lineHeight: 1.2 },
}
