/*
 * Records visitors who arrive: a room, a number of people and, if given, a name. The rooms are
 * loaded first, and the form appears only when there is at least one. What is picked lives in the
 * form's values until recordGuestArrival takes them, and after a save the screen goes back.
 */
import Add from '@mui/icons-material/Add'
import Login from '@mui/icons-material/Login'
import Remove from '@mui/icons-material/Remove'
import { Box, Button, Stack, TextField } from '@mui/material'
import { gateTexts } from '../../../catalog/gate-texts'
import { ChoiceChip } from '../../../ui/ChoiceChip'
import { useFreshCore } from '../../../ui/core'
import { useForm } from '../../../ui/form'
import { EmptyMessage, Loaded } from '../../../ui/Loaded'
import { OptionChips } from '../../../ui/OptionChips'
import { Page, useGoBack } from '../../../ui/Page'
import { PageForm } from '../../../ui/PageForm'
import { PaddedSectionTitle } from '../../../ui/rows'
import type { GateRoom, GuestArrival } from '../../gate/gate-visitors'
import { FloorBar, useFloors } from '../../gate/screens/floors'

export function Component() {
  const rooms = useFreshCore((core) => core.gate.rooms)
  return (
    <Page title={gateTexts.guestIn} width={720}>
      <Loaded from={rooms}>
        {(list) =>
          list.length === 0 ? (
            <EmptyMessage>{gateTexts.noTenants}</EmptyMessage>
          ) : (
            <EntryForm rooms={list} />
          )
        }
      </Loaded>
    </Page>
  )
}

/**
 * An empty unitId means that no room is chosen yet, which the form reports through `missing`. The
 * count starts at 1, so a single visitor needs no tap there; the name may stay empty.
 */
const nobody: GuestArrival = { unitId: '', guestCount: 1, name: '' }

function EntryForm({ rooms }: { rooms: GateRoom[] }) {
  const goBack = useGoBack()
  const form = useForm(nobody, {
    draft: 'gate-guests',
    save: (core, typed) => core.gate.recordGuestArrival(typed),
    // The text shown afterwards comes from the answer to the save, not from this screen.
    doneText: ({ message }) => message,
    onSaved: goBack,
  })
  const { values, set } = form
  // The floor bar only narrows which rooms are listed. The chosen unitId stays in the form, even
  // while another floor hides its chip.
  const { shown, bar } = useFloors(rooms)
  return (
    <PageForm
      form={form}
      submit={gateTexts.guestIn}
      icon={Login}
      missing={!values.unitId && 'Pilih kamar tujuan dulu'}
      testId="guest-in-save"
    >
      <PaddedSectionTitle>{gateTexts.guestRoom}</PaddedSectionTitle>
      <FloorBar {...bar} all="Semua" testId="guest-floor" />
      <Box sx={{ display: 'flex', flexWrap: 'wrap', gap: 1 }}>
        {shown.map(({ unitId, unitCode }) => (
          <ChoiceChip
            key={unitId}
            label={unitCode}
            chosen={unitId === values.unitId}
            onClick={() => set({ unitId })}
            testId={`guest-room-${unitCode}`}
          />
        ))}
      </Box>
      <PaddedSectionTitle>{gateTexts.guestCount}</PaddedSectionTitle>
      <GuestCount count={values.guestCount} onChange={(guestCount) => set({ guestCount })} />
      <Box sx={{ pt: 3 }}>
        <TextField
          fullWidth
          label={gateTexts.guestName}
          autoCapitalize="words"
          autoComplete="off"
          slotProps={{ htmlInput: { 'data-testid': 'guest-name', maxLength: 60 } }}
          {...form.text('name')}
        />
      </Box>
    </PageForm>
  )
}

/**
 * From this count on, one chip stands for all larger numbers and the plus and minus buttons
 * appear.
 */
const MANY = 4
const MOST = 20

/**
 * The last chip doubles as the display of larger counts. With 6 its label is '6' and Math.min(6,
 * 4) marks it as chosen; tapping it again gives Math.max(6, 4), so the 6 is kept. Tapping 2 gives
 * 2, and the buttons go away. They move in steps of one and stop at 4 and at 20.
 */
function GuestCount({ count, onChange }: { count: number; onChange: (count: number) => void }) {
  const isMany = count >= MANY
  return (
    <Stack spacing={1}>
      <OptionChips
        options={[1, 2, 3, MANY].map((value) => ({
          value,
          label: value < MANY ? String(value) : isMany ? String(count) : '4+',
        }))}
        value={Math.min(count, MANY)}
        onChange={(chosen) => onChange(chosen === MANY ? Math.max(count, MANY) : chosen)}
        testId="guest-count"
      />
      {isMany && (
        <Stack direction="row" spacing={1}>
          <Button
            variant="outlined"
            startIcon={<Remove />}
            disabled={count === MANY}
            onClick={() => onChange(count - 1)}
            data-testid="guest-count-minus"
          >
            Kurangi
          </Button>
          <Button
            variant="outlined"
            startIcon={<Add />}
            disabled={count === MOST}
            onClick={() => onChange(count + 1)}
            data-testid="guest-count-plus"
          >
            Tambah
          </Button>
        </Stack>
      )}
    </Stack>
  )
}
