/*
 * Draws the setup of a house as seven numbered sections on one page and saves them in one go.
 * Component loads the current rent kinds and the building name; Fields joins them with fixed
 * starting values and hands the result to useForm, which holds the values from then on. The typed
 * floors pass through floorPreview at each render, for the text and the button, and again at
 * saving, for the plan that apply gets. After a save the user is taken back.
 */
import Add from '@mui/icons-material/Add'
import Apartment from '@mui/icons-material/Apartment'
import Bed from '@mui/icons-material/Bed'
import House from '@mui/icons-material/House'
import MeetingRoom from '@mui/icons-material/MeetingRoom'
import Remove from '@mui/icons-material/Remove'
import { Box, IconButton, type SvgIcon, TextField, Typography } from '@mui/material'
import { useRef } from 'react'
import { flushSync } from 'react-dom'
import { ChoiceChip } from '../../../ui/ChoiceChip'
import { useFreshCore } from '../../../ui/core'
import { useForm } from '../../../ui/form'
import { DigitsField, MoneyField } from '../../../ui/inputs'
import { Loaded } from '../../../ui/Loaded'
import { OptionChips } from '../../../ui/OptionChips'
import { Page, useGoBack } from '../../../ui/Page'
import { PageForm } from '../../../ui/PageForm'
import { PaddedSectionTitle } from '../../../ui/rows'
import type { CodePattern } from '../../rooms/room-codes'
import { UtilityRuleEditor } from '../../settings/screens/UtilityRuleEditor'
import type { UtilityRule } from '../../settings/utility-rules'
import type { KosSetupForm } from '../apply-kos-setup'
import { floorPreview } from '../floor-plan'

/**
 * The route loads this module lazily, and React Router takes the export named Component as what to
 * draw, so the name has to stay.
 */
export function Component() {
  // Fields is drawn with the loaded house as its prop, so the form has its starting values at its
  // first render.
  const house = useFreshCore((core) => core.kosSetup.form)
  return (
    <Page title="Atur kos" width={720}>
      <Loaded from={house}>{(loaded) => <Fields house={loaded} />}</Loaded>
    </Page>
  )
}

/**
 * Keyed by the code of the rent kind. A code without an entry gives undefined, so a new kind needs
 * no icon here to be offered.
 */
const kindIcons: Record<string, typeof SvgIcon | undefined> = {
  KOS: MeetingRoom,
  KONTRAKAN: House,
  APARTEMEN: Apartment,
  ASRAMA: Bed,
}

/**
 * The first two labels show the first room of floors 1 and 2. URUT does not start again on a new
 * floor: three floors of five rooms run from 1 to 15.
 */
const patterns: { value: CodePattern; label: string }[] = [
  { value: 'PER_LANTAI', label: '001 / 101' },
  { value: 'HURUF', label: 'A-01 / B-01' },
  { value: 'URUT', label: '1, 2, 3' },
]

/**
 * These are the two values that applyKosSetup accepts; it refuses a plan with any other.
 */
const dueRules = [
  { value: 'FOLLOW_START', label: 'Ikut tanggal masuk' },
  { value: 'FIXED_DAY', label: 'Tanggal tetap' },
]

/**
 * Floors and rooms are strings because their fields hold typed digits. With 2 and 7 the button
 * offers 14 rooms before anything is typed. The day starts at a valid 1 since saving checks it
 * under either due rule. The electricity and water rules also serve as the fallback when their
 * editor hands back no rule.
 */
const start = {
  address: '',
  floors: '2',
  roomsPerFloor: '7',
  pattern: 'PER_LANTAI' as CodePattern,
  typeName: 'Standar',
  monthlyPrice: 2_000_000,
  electricity: { mode: 'TOKEN' } as UtilityRule,
  water: { mode: 'TERMASUK' } as UtilityRule,
  dueRule: 'FOLLOW_START',
  fixedDay: 1,
}

/**
 * rentKindChoices is the list to choose from and not an answer, so it is taken out here. What
 * remains, the chosen kinds and the building name, can be spread into the form values.
 */
function Fields({ house: { rentKindChoices, ...house } }: { house: KosSetupForm }) {
  const goBack = useGoBack()
  // Null as long as the row for the fixed day is not drawn.
  const fixedDayRow = useRef<HTMLElement>(null)
  const form = useForm(
    { ...start, ...house },
    {
      draft: 'kos-setup',
      // The plan has no roomsPerFloor, so it is split off and used just to build the floors. The
      // list of floors comes after the spread, so that it replaces the typed text: "2" and "7"
      // become floors 1 and 2 with 7 rooms each.
      save: (core, { roomsPerFloor, ...typed }) =>
        core.kosSetup.apply({ ...typed, floors: floorPreview({ ...typed, roomsPerFloor }).plan }),
      // One id comes back for each new room, so their number is the number of rooms made.
      doneText: (ids) => `${ids.length} kamar siap di papan kamar`,
      onSaved: goBack,
    },
  )
  const { values, set } = form
  // The two buttons for the day are disabled below 2 and above 27, which keeps it within the 1 to
  // 28 that saving accepts.
  const { rentKinds, fixedDay } = values
  // Derived from the values at each render instead of being kept among them, so it cannot lag
  // behind the typing. The count is 0 both for an empty field and for a plan that is refused, and
  // either way the form cannot be submitted.
  const rooms = floorPreview(values)

  return (
    <PageForm
      form={form}
      submit={`Buat ${rooms.count} kamar`}
      icon={MeetingRoom}
      missing={rentKinds.length === 0 && 'Pilih jenis sewa dulu'}
      disabled={rooms.count === 0}
      testId="setup-save"
    >
      <PaddedSectionTitle>1. Jenis sewa</PaddedSectionTitle>
      <Box sx={{ display: 'flex', flexWrap: 'wrap', gap: 1 }}>
        {rentKindChoices.map(({ code, label }) => {
          // A tap on a chosen kind filters it out, a tap on another adds it at the end. The order
          // of taps does not matter, as the kinds are stored in their own order.
          const chosen = rentKinds.includes(code)
          return (
            <ChoiceChip
              key={code}
              label={label}
              icon={kindIcons[code]}
              chosen={chosen}
              onClick={() =>
                set({
                  rentKinds: chosen
                    ? rentKinds.filter((other) => other !== code)
                    : [...rentKinds, code],
                })
              }
              testId={`setup-kind-${code}`}
            />
          )
        })}
      </Box>

      <PaddedSectionTitle>2. Gedung</PaddedSectionTitle>
      <Box sx={{ display: 'grid', gap: 2, pt: 1 }}>
        <TextField
          label="Nama gedung / kos"
          autoCapitalize="words"
          slotProps={{ htmlInput: { maxLength: 100, 'data-testid': 'setup-name' } }}
          {...form.text('buildingName', { check: (name) => !name.trim() && 'Isi nama gedung' })}
        />
        <TextField
          label="Alamat (boleh nanti)"
          slotProps={{ htmlInput: { maxLength: 300 } }}
          {...form.text('address')}
        />
      </Box>

      <PaddedSectionTitle>3. Kamar</PaddedSectionTitle>
      <Box sx={{ display: 'flex', gap: 1.5, pt: 1, pb: 2 }}>
        <DigitsField
          label="Jumlah lantai"
          maxLength={3}
          testId="setup-floors"
          {...form.text('floors')}
        />
        <DigitsField
          label="Kamar per lantai"
          maxLength={4}
          testId="setup-per-floor"
          {...form.text('roomsPerFloor')}
        />
      </Box>
      <Box role="group" aria-label="Pola kode kamar" data-testid="setup-pattern">
        <OptionChips
          options={patterns}
          value={values.pattern}
          onChange={(pattern) => set({ pattern })}
          testId="setup-pattern"
        />
      </Box>
      <Typography
        aria-live="polite"
        data-testid="setup-preview"
        sx={{ pt: 1.5, ...(rooms.problem && { color: 'error.main' }) }}
      >
        {rooms.text}
      </Typography>

      <PaddedSectionTitle>4. Jenis kamar & harga</PaddedSectionTitle>
      <Box sx={{ display: 'grid', gap: 2, pt: 1 }}>
        <TextField
          label="Nama jenis kamar"
          autoCapitalize="words"
          slotProps={{ htmlInput: { maxLength: 60, 'data-testid': 'setup-type' } }}
          {...form.text('typeName', {
            // Tests the trimmed text, so a name of spaces counts as empty. The words are those of
            // the refusal on saving.
            check: (name) => !name.trim() && 'Nama jenis kamar wajib diisi',
          })}
        />
        <MoneyField
          label="Harga sewa per bulan"
          testId="setup-price"
          {...form.money('monthlyPrice', {
            // A price of 0 is refused here with the same words as on saving.
            check: (price) => price < 1 && 'Isi harga sewa per bulan',
            help: 'Fasilitas & harga 3/6/12 bulan bisa diatur nanti di Jenis kamar.',
          })}
        />
      </Box>

      <PaddedSectionTitle>5. Listrik</PaddedSectionTitle>
      <UtilityRuleEditor
        utility="electricity"
        value={values.electricity}
        onChange={(rule) => set({ electricity: rule ?? start.electricity })}
        checked={form.checked('electricity', undefined)}
      />

      <PaddedSectionTitle>6. Air</PaddedSectionTitle>
      <UtilityRuleEditor
        utility="water"
        value={values.water}
        onChange={(rule) => set({ water: rule ?? start.water })}
        checked={form.checked('water', undefined)}
      />
      <Typography variant="body2" color="textSecondary" sx={{ pt: 1 }}>
        Kamar yang berbeda bisa diatur sendiri nanti.
      </Typography>

      <PaddedSectionTitle>7. Jatuh tempo</PaddedSectionTitle>
      <Box role="group" aria-label="Jatuh tempo" data-testid="setup-due">
        <OptionChips
          options={dueRules}
          value={values.dueRule}
          onChange={(dueRule) => {
            // The day is the last thing on the page: it appears below the edge.
            flushSync(() => set({ dueRule }))
            // The row must be in the page before it can be scrolled to. flushSync makes React draw
            // it first; without that the ref would still be null when FIXED_DAY is chosen. After a
            // switch to FOLLOW_START the row is gone, the ref is null and nothing scrolls.
            fixedDayRow.current?.scrollIntoView({ block: 'center' })
          }}
          testId="setup-due"
        />
      </Box>
      {values.dueRule === 'FIXED_DAY' && (
        <Box ref={fixedDayRow} sx={{ display: 'flex', alignItems: 'center', pt: 1 }}>
          <Typography sx={{ flex: 1 }}>Setiap tanggal</Typography>
          <IconButton
            aria-label="Kurangi"
            title="Kurangi"
            disabled={fixedDay < 2}
            onClick={() => set({ fixedDay: fixedDay - 1 })}
          >
            <Remove />
          </IconButton>
          <Typography aria-live="polite" sx={{ minWidth: 32, textAlign: 'center' }}>
            {fixedDay}
          </Typography>
          <IconButton
            aria-label="Tambah"
            title="Tambah"
            disabled={fixedDay > 27}
            onClick={() => set({ fixedDay: fixedDay + 1 })}
          >
            <Add />
          </IconButton>
        </Box>
      )}
    </PageForm>
  )
}
